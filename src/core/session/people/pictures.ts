import { ServerRefusal, Unreachable } from '../../failure';
import type { ServerAccess } from '../../server/serverAccess';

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
export async function uploadPicture<Answer extends object>(
  server: ServerAccess,
  path: string,
  form: FormData | null,
  failure: string,
): Promise<Answer> {
  let response: Response;
  try {
    response = await server.fetch(path, form ? { method: 'POST', body: form } : { method: 'DELETE' });
  } catch {
    throw new Unreachable();
  }
  const answer = (await response.json().catch(() => ({}))) as Answer & { error?: string };
  if (!response.ok) {
    throw new ServerRefusal(answer.error || `${failure} (${response.status})`, response.status, Boolean(answer.error));
  }
  return answer;
}
