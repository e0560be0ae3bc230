import { tokenFor } from '../../../core/server/requests';
import type { ServerAccess } from '../../../core/server/serverAccess';
import { fetchFile } from '../../../core/transfer/fetchFile';

/** A clip loads without a tap. The longest answer as uncompressed sound stays below this. */
const MAX_CLIP_BYTES = 32 * 1024 * 1024;
/** The echo guard is on during the download, so a stalled one would keep the bot from hearing. */
const TIME_LIMIT_MS = 15_000;

export type ClipServer = Pick<ServerAccess, 'fetch' | 'resolveUrl' | 'normalizeUrlInput' | 'getAuthToken'>;

/** Throws when there is nothing to play. */
export async function fetchClip(server: ClipServer, audioUrl: string, signal: AbortSignal): Promise<Blob> {
  const url = server.resolveUrl(audioUrl);
  const request = { token: tokenFor(server, url), maxBytes: MAX_CLIP_BYTES, timeLimitMs: TIME_LIMIT_MS, signal };
  const clip = await fetchFile(server.fetch, url, request);
  if (!clip.size) throw new Error('The clip is empty');
  return clip;
}
