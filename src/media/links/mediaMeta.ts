/*
 * Finds the title of a link in two stages. The home server is asked first, and its answer is final
 * if the title is usable. Otherwise the link's own service, and for a YouTube video a named relay
 * too, are asked at the same time. A failure at either stage ends as null, so callers need no
 * error handling.
 */
import { type ParsedMediaLink, parseMediaUrl, youTubeWatchUrl } from '../../../protocol/media/links';
import {
  cleanClientTitle,
  isValidResolvedClientTitle,
  MAX_TITLE_LENGTH,
  type ResolvedMediaMeta,
  readServiceMeta,
  titleEndpoint,
} from '../../../protocol/media/titles';
import { readNumber, readText } from '../../../protocol/untrusted';
import { fetchAnswer } from '../../core/server/fetchAnswer';
import { askAboutLink, type MediaAccess } from './mediaAccess';

const SERVER_TIME_LIMIT_MS = 12_000;
const SERVICE_TIME_LIMIT_MS = 4000;

/** A public relay for YouTube's titles would learn what is watched: there is none unless the build names one. */
const TITLE_RELAY_HOST: string = import.meta.env.VITE_TITLE_RELAY_HOST ?? '';

/** A link's real title: from the server, else from the link's own service. Never throws. */
export async function fetchResolvedMediaMeta(
  link: string,
  access: MediaAccess,
  relayHost = TITLE_RELAY_HOST,
): Promise<ResolvedMediaMeta | null> {
  if (!link.trim()) return null;
  const parsed = parseMediaUrl(link);
  // A timeout or a broken connection counts like an answer without a title, and the services get
  // their turn.
  const fromServer = await askServer(parsed.normalizedUrl, access).catch(() => null);
  if (fromServer) return fromServer;
  const answers = serviceEndpoints(parsed, relayHost).map((endpoint) => askService(endpoint, parsed.artist, access));
  // The first usable title wins, whichever endpoint it comes from. With no endpoints, or when all
  // of them fail, Promise.any rejects and the result is null.
  return Promise.any(answers).catch(() => null);
}

async function askServer(link: string, access: MediaAccess): Promise<ResolvedMediaMeta | null> {
  const path = `/api/media/resolve-meta?url=${encodeURIComponent(link)}`;
  const { ok, record } = await askAboutLink(access, path, SERVER_TIME_LIMIT_MS);
  const answer = record ?? {};
  const title = readText(answer.title);
  // A page title such as "Just a moment..." is refused here even though the server calls it
  // resolved.
  if (!ok || answer.resolved !== true || !isValidResolvedClientTitle(title)) return null;
  return {
    resolved: true,
    title: cleanClientTitle(title),
    artist: readText(answer.artist).slice(0, MAX_TITLE_LENGTH) || undefined,
    duration: readNumber(answer.duration),
    kind: answer.kind === 'audio' || answer.kind === 'video' ? answer.kind : undefined,
  };
}

function serviceEndpoints({ normalizedUrl, embedProvider, youtubeVideoId }: ParsedMediaLink, relayHost: string) {
  const endpoint = titleEndpoint(normalizedUrl);
  // A YouTube link without a video ID names no single video whose title could be asked for.
  if (!endpoint || (embedProvider === 'youtube' && !youtubeVideoId)) return [];
  if (!youtubeVideoId || !relayHost) return [endpoint];
  return [endpoint, `https://${relayHost}/embed?url=${encodeURIComponent(youTubeWatchUrl(youtubeVideoId))}`];
}

/** Throws without a usable title, so that another endpoint can still win. */
async function askService(endpoint: string, serviceName: string, { server }: MediaAccess): Promise<ResolvedMediaMeta> {
  // This address is outside the home server, so neither cookies nor the page's address go with the
  // request.
  const { ok, record } = await fetchAnswer(server.fetch, endpoint, {
    credentials: 'omit',
    referrerPolicy: 'no-referrer',
    timeLimitMs: SERVICE_TIME_LIMIT_MS,
  });
  const meta = ok && readServiceMeta(record, serviceName);
  if (!meta) throw new Error('No title');
  return meta;
}
