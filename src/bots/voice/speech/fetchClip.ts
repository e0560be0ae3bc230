import type { ServerAccess } from '../../../core/server/serverAccess';
import { readWithinLimit } from '../../../core/transfer/readWithinLimit';

/** A clip loads without a tap. The longest answer as uncompressed sound stays below this. */
const MAX_CLIP_BYTES = 32 * 1024 * 1024;
/** The echo guard is on during the download, so a stalled one would keep the bot from hearing. */
const TIME_LIMIT_MS = 15_000;

export type ClipServer = Pick<ServerAccess, 'fetch' | 'resolveUrl' | 'normalizeUrlInput' | 'getAuthToken'>;

/** Throws when there is nothing to play. The token goes only to the session's own server. */
export async function fetchClip(server: ClipServer, audioUrl: string, signal: AbortSignal): Promise<Blob> {
  const url = server.resolveUrl(audioUrl);
  const token = server.normalizeUrlInput(url).path && server.getAuthToken();
  const download = new AbortController();
  const cancel = () => download.abort();
  const timer = setTimeout(cancel, TIME_LIMIT_MS);
  signal.addEventListener('abort', cancel);

  try {
    const { ok, status, body, headers } = await server.fetch(url, {
      // With a header of its own, a refused clip doesn't sign the person out.
      headers: token ? { Authorization: `Bearer ${token}` } : {},
      signal: download.signal,
    });
    if (!ok || !body) throw new Error(`No clip (${status})`);
    const clip = await readWithinLimit(body, MAX_CLIP_BYTES, headers.get('Content-Type') ?? '');
    if (!clip?.size) throw new Error('The clip is empty or too large');
    return clip;
  } finally {
    clearTimeout(timer);
    signal.removeEventListener('abort', cancel);
  }
}
