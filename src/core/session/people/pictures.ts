import { readRecord } from '../../../../protocol/untrusted';
import { ServerRefusal, Unreachable } from '../../failure';
import type { ServerAccess } from '../../server/serverAccess';

/** `fetch` reports no upload progress, so the time limit grows with the size. */
const BASE_TIME_LIMIT_MS = 45_000;
const SLOWEST_BYTES_PER_SECOND = 16 * 1024;

const EXTENSIONS: Partial<Record<string, string>> = {
  'image/gif': 'gif',
  'image/webp': 'webp',
  'image/jpeg': 'jpg',
  'image/jpg': 'jpg',
};

/** A picked file keeps its name; what an editor made gets one that fits its type. */
export function nameOfPicture(purpose: string, picture: Blob, type = picture.type): string {
  const ownName = picture instanceof File ? picture.name : '';
  return ownName || `${purpose}.${EXTENSIONS[type.toLowerCase()] ?? 'png'}`;
}

/** Sends a form, or removes what lies there when there is none. */
export function uploadPicture<Answer extends object>(
  server: ServerAccess,
  path: string,
  form: FormData | null,
  failure: string,
): Promise<Answer> {
  return server.withinSession(async () => {
    const { response, text } = await sendWithinLimit(server, path, form);
    // A Wi-Fi login or a proxy answers any request with its page and 200: the server has done nothing.
    if (response.ok && text.trimStart().startsWith('<')) throw new Unreachable();
    const answer = (readRecord(text) ?? {}) as Answer & { error?: string };
    if (!response.ok) {
      throw new ServerRefusal(
        answer.error || `${failure} (${response.status})`,
        response.status,
        Boolean(answer.error),
      );
    }
    return answer;
  });
}

async function sendWithinLimit(server: ServerAccess, path: string, form: FormData | null) {
  const bytes = [...(form?.values() ?? [])].reduce((sum, part) => sum + (part instanceof Blob ? part.size : 0), 0);
  const limit = new AbortController();
  const timer = setTimeout(() => limit.abort(), BASE_TIME_LIMIT_MS + (bytes / SLOWEST_BYTES_PER_SECOND) * 1000);
  try {
    const response = await server.fetch(path, { method: form ? 'POST' : 'DELETE', body: form, signal: limit.signal });
    return { response, text: await response.text() };
  } catch {
    throw limit.signal.aborted ? new Unreachable('Превышено время ожидания ответа от сервера') : new Unreachable();
  } finally {
    clearTimeout(timer);
  }
}
