/*
 * Wraps the three server calls of the AI panel: load, save and test. Each passes `sendRequest` a
 * reader for the answer and two texts, one for a failure and one for an unreachable server.
 */
import { type AiSettingsChange, normalizeAiStatus, normalizeAiTestSuccess } from '../../../protocol/bots/aiSettings';
import { sendRequest, TIME_LIMITS_MS } from '../../core/server/requests';
import type { ServerAccess } from '../../core/server/serverAccess';

export function createAiProviderClient(server: ServerAccess) {
  return {
    loadAiProviderStatus: () =>
      sendRequest(server, {
        method: 'GET',
        path: '/api/dev/ai-bot/status',
        read: normalizeAiStatus,
        failure: 'Не удалось загрузить настройки AI-провайдера',
        unreachable: 'Ошибка связи с сервером',
      }),

    // The answer is read as a full status, so the caller can take it over without loading again.
    saveAiBotSettings: (change: AiSettingsChange) =>
      sendRequest(server, {
        method: 'POST',
        path: '/api/dev/ai-bot/config',
        body: change,
        read: normalizeAiStatus,
        failure: 'Не удалось сохранить настройки AI',
        unreachable: 'Ошибка сохранения настроек AI',
      }),

    // Sends an empty body: the form is not part of a test. It also sets its own time limit, the
    // one for outside services.
    testAiBotConnection: () =>
      sendRequest(server, {
        method: 'POST',
        path: '/api/dev/ai-bot/test',
        body: {},
        timeLimitMs: TIME_LIMITS_MS.outsideService,
        read: normalizeAiTestSuccess,
        failure: 'Проверка API не удалась',
        unreachable: 'Ошибка проверки соединения с AI API',
      }),
  };
}
