import {
  normalizeImportJob,
  type StickerImportJob,
  type TelegramImportRequest,
  type TelegramImportStatus,
} from '../../../protocol/stickers';
import { type ServerRequest, sendRequest, TIME_LIMITS_MS } from '../../core/server/requests';
import type { ServerAccess } from '../../core/server/serverAccess';

/** What stands in the empty fields of every import form. */
export const EXAMPLE_PACK_LINK = 't.me/addstickers/...';
export const EXAMPLE_BOT_TOKEN = '123456789:ABCdef...';

const jobPath = (jobId: string) => `/api/stickers/import/jobs/${encodeURIComponent(jobId)}`;

/** The server imports in the background. Whoever polls a job reloads the pack list when it has ended. */
export function createTelegramImport(server: ServerAccess) {
  /** The last start without an answer. */
  let unanswered: { order: string; attemptId: string } | null = null;

  const requestJob = (request: Omit<ServerRequest<StickerImportJob>, 'read'>) =>
    sendRequest(server, { ...request, read: (answer) => normalizeImportJob(answer?.job) });

  return {
    fetchTelegramImportStatus(): Promise<TelegramImportStatus> {
      return sendRequest(server, {
        method: 'GET',
        path: '/api/stickers/telegram/status',
        read: (answer) => ({ configured: answer?.configured === true }),
        failure: 'Не удалось проверить статус импорта Telegram',
      });
    },

    async startTelegramStickerImport({ packInput, customName, isPublic, botToken }: TelegramImportRequest) {
      const wanted = { packInput: packInput.trim(), customName: customName?.trim() || undefined, isPublic };
      const order = JSON.stringify(wanted);
      // Asked again with the same id, our server answers with the job that it has started already.
      if (unanswered?.order !== order) unanswered = { order, attemptId: crypto.randomUUID() };
      const job = await requestJob({
        method: 'POST',
        path: '/api/stickers/import/telegram',
        body: { ...wanted, botToken: botToken?.trim() || undefined, attemptId: unanswered.attemptId },
        timeLimitMs: TIME_LIMITS_MS.outsideService,
        failure: 'Не удалось начать импорт стикерпака',
      });
      unanswered = null;
      return job;
    },

    pollTelegramImportJob(jobId: string) {
      return requestJob({ method: 'GET', path: jobPath(jobId), failure: 'Не удалось получить статус импорта' });
    },

    cancelTelegramImportJob(jobId: string) {
      return requestJob({ method: 'DELETE', path: jobPath(jobId), failure: 'Не удалось отменить импорт' });
    },
  };
}
