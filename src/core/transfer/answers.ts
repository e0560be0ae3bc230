import type { UploadResult } from '../../../protocol/records';
import { readCount, readText, type UntrustedRecord } from '../../../protocol/untrusted';
import { Failure, ServerRefusal } from '../failure';
import type { Clock } from '../platform';
import { type Answer, readAnswer } from '../server/fetchAnswer';
import type { ServerAccess } from '../server/serverAccess';
import { sleepAbortable } from '../tools/sleepAbortable';
import type { SendOnce, UploadBody } from './send';
import type { OnReconnect } from './watchedConnection';

/** The body of a good answer. Any other is a failure. */
export function requireSuccess({ ok, status, record, reason }: Answer, failureText: string): UntrustedRecord {
  if (ok) return record ?? {};
  if (status === 401) throw new Failure(reason || 'Требуется авторизация');
  throw new ServerRefusal(reason || `${failureText} (${status})`, status, Boolean(reason));
}

/** A message can only carry a file that the server has named. */
export function readUploadResult(
  body: UntrustedRecord,
  defaults: Omit<UploadResult, 'fileUrl' | 'fileMime'>,
  failureText: string,
): UploadResult {
  const fileUrl = readText(body.fileUrl);
  if (!fileUrl.startsWith('/uploads/')) throw new Failure(failureText);
  return {
    fileUrl,
    fileName: readText(body.fileName) || defaults.fileName,
    fileSize: readCount(body.fileSize) ?? defaults.fileSize,
    fileMime: readText(body.fileMime) || 'application/octet-stream',
  };
}

/** Sends a request that reports its progress, and reads the answer. */
export type SendUpload = (request: UploadBody, clock: Clock) => Promise<Answer>;

/** Such requests don't pass through `server.fetch`, so they bring the token themselves. */
export function withToken(server: ServerAccess, send: SendOnce): SendUpload {
  return async (request, clock) => {
    const token = server.getAuthToken();
    const headers = token ? { ...request.headers, Authorization: `Bearer ${token}` } : request.headers;
    const url = server.resolveUrl(request.url);
    const onReconnect = request.onReconnect && unlessArriving(server, clock, request.onReconnect);
    const { status, responseText } = await send({ ...request, url, headers, onReconnect }, clock);
    const answer = readAnswer(status, responseText);
    if (status === 401 && token) server.reportUnauthorized(token);
    return answer;
  };
}

/** Right after a connect the server says whether it was still coming a moment ago. Another one than ours never does. */
const FIRST_WORD_MS = 1000;
/** It says so again when more has come. Even on a slow line nothing pauses for so long. */
const SECOND_WORD_MS = 12_000;

/**
 * On a slow line the event channel may break because its pings wait behind the file. Then the file goes on, and only what
 * doesn't reach the server any more has to begin anew.
 */
function unlessArriving({ signsOfLife }: ServerAccess, clock: Clock, onReconnect: OnReconnect): OnReconnect {
  return (run) => {
    const end = new AbortController();
    const isArriving = async () => {
      let words = 0;
      const stopCounting = signsOfLife.add((sign) => {
        if (sign === 'upload') words += 1;
      });
      try {
        await sleepAbortable(clock, FIRST_WORD_MS, end.signal);
        if (words > 0) await sleepAbortable(clock, SECOND_WORD_MS, end.signal);
        return words > 1;
      } finally {
        stopCounting();
      }
    };
    const stopListening = onReconnect(() => {
      // It fails once the request is over: then nothing is left to begin anew.
      isArriving().then(
        (arrives) => arrives || run(),
        () => undefined,
      );
    });
    return () => {
      end.abort();
      stopListening();
    };
  };
}
