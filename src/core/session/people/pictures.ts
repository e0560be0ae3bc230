import { fetchAnswer, requireOk } from '../../server/fetchAnswer';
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
  const bytes = [...(form?.values() ?? [])].reduce((sum, part) => sum + (part instanceof Blob ? part.size : 0), 0);
  const timeLimitMs = BASE_TIME_LIMIT_MS + (bytes / SLOWEST_BYTES_PER_SECOND) * 1000;
  const request = form ? { body: form, timeLimitMs } : { method: 'DELETE', timeLimitMs };
  return server.withinSession(async () => {
    const answer = await fetchAnswer(server.fetch, path, request);
    return (requireOk(answer, `${failure} (${answer.status})`) ?? {}) as Answer;
  });
}
