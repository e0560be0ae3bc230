/*
 * Gathers the requests of the cloud disk panel to the developer API, bound to one server access.
 * Each method fixes the path, the time limit where the default won't do, the reader that turns the
 * raw answer into a typed one, and two texts: one for a refused or unusable answer, one for a
 * server that can't be reached. Nothing is kept between calls.
 */
import {
  normalizeYaDiskMigrateResult,
  normalizeYaDiskOAuthStart,
  normalizeYaDiskStatus,
  normalizeYaDiskTestResult,
  type YaDiskConfig,
} from '../../../protocol/cloudDisk';
import type { UntrustedRecord } from '../../../protocol/untrusted';
import { sendRequest, TIME_LIMITS_MS } from '../../core/server/requests';
import type { ServerAccess } from '../../core/server/serverAccess';

/**
 * Shared by the two requests of a sign-in, saving the keys and starting it, which are one action
 * to the user.
 */
const SIGN_IN_UNREACHABLE = 'Ошибка запуска авторизации Яндекс ID';

/** For answers whose content isn't used. */
const readSuccess = (answer: UntrustedRecord | null) => (answer?.error ? null : true);

export function createDiskClient(server: ServerAccess) {
  // The server asks the disk itself for the quota, for a test, and about a new token.
  const { ordinary, outsideService } = TIME_LIMITS_MS;

  return {
    // Without the quota the server answers from its own knowledge, so the ordinary limit is
    // enough; with it, the longer one applies.
    loadYaDiskStatus: ({ withQuota = false } = {}) =>
      sendRequest(server, {
        method: 'GET',
        path: `/api/dev/yadisk/status${withQuota ? '?quota=1' : ''}`,
        timeLimitMs: withQuota ? outsideService : ordinary,
        read: normalizeYaDiskStatus,
        failure: 'Не удалось получить статус Яндекс Диска',
        unreachable: 'Ошибка связи с сервером',
      }),

    // Answers with a fresh status, in the same form as loadYaDiskStatus, so no second request is
    // needed to see the result.
    saveYaDiskConfig: (config: YaDiskConfig) =>
      sendRequest(server, {
        method: 'POST',
        path: '/api/dev/yadisk/config',
        body: config,
        timeLimitMs: outsideService,
        read: normalizeYaDiskStatus,
        failure: 'Не удалось сохранить настройки',
        unreachable: 'Ошибка сохранения настроек',
      }),

    // Uses the same address as saveYaDiskConfig but speaks of the sign-in when it fails. The
    // config built for it by configForSignIn carries no token and no enabled flag, so it leaves
    // out the longer time limit.
    saveOAuthClient: (config: YaDiskConfig) =>
      sendRequest(server, {
        method: 'POST',
        path: '/api/dev/yadisk/config',
        body: config,
        read: normalizeYaDiskStatus,
        failure: 'Не удалось сохранить ключи Яндекс OAuth',
        unreachable: SIGN_IN_UNREACHABLE,
      }),

    startYaDiskOAuth: () =>
      sendRequest(server, {
        method: 'POST',
        path: '/api/dev/yadisk/oauth/start',
        read: normalizeYaDiskOAuthStart,
        failure: 'Не удалось создать ссылку авторизации Яндекс ID',
        unreachable: SIGN_IN_UNREACHABLE,
      }),

    // Gets the longer limit because the answer has to wait for the disk service.
    testYaDiskConnection: () =>
      sendRequest(server, {
        method: 'POST',
        path: '/api/dev/yadisk/test',
        timeLimitMs: outsideService,
        read: normalizeYaDiskTestResult,
        failure: 'Проверка подключения не удалась',
        unreachable: 'Ошибка проверки подключения',
      }),

    // Only starts the move; its progress shows up later in the status, as active and queued
    // transfers.
    migrateFilesToYaDisk: () =>
      sendRequest(server, {
        method: 'POST',
        path: '/api/dev/yadisk/migrate',
        read: normalizeYaDiskMigrateResult,
        failure: 'Не удалось запустить перенос',
        unreachable: 'Ошибка запуска переноса файлов',
      }),

    // Here readSuccess takes even a null answer as success; only a truthy error field makes it
    // return null.
    disconnectYaDisk: () =>
      sendRequest(server, {
        method: 'POST',
        path: '/api/dev/yadisk/disconnect',
        read: readSuccess,
        failure: 'Не удалось отключить Яндекс Диск',
        unreachable: 'Ошибка отключения Яндекс Диска',
      }),
  };
}
