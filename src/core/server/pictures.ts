import { fetchAnswer, requireOk } from './fetchAnswer';
import type { ServerAccess } from './serverAccess';

const TIME_LIMIT_MS = 45_000;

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
  const request = form ? { body: form } : { method: 'DELETE' };
  return server.withinSession(async () => {
    const answer = await fetchAnswer(server.fetch, path, { ...request, timeLimitMs: TIME_LIMIT_MS });
    return (requireOk(answer, `${failure} (${answer.status})`) ?? {}) as Answer;
  });
}
