/*
 * Registers the HTTP routes through which players get outside media: a proxy for a given link, a
 * title lookup, and a pair for YouTube. The resolving route turns a video id into qualities whose
 * `src` paths lead to the streaming one. That one resolves the id again, from the resolver's
 * memory if it can, and hands the chosen format's address to the relay. Both streaming routes
 * share one relay and learn the listener from a signature; the other two use the request's caller.
 */
import type { FastifyRequest } from 'fastify';
import { extractYouTubeVideoId } from '../../../protocol/media/links';
import type { Server } from '../../base/context';
import { Fields } from '../../base/fields';
import { Refusal, unauthorized } from '../../base/refusal';
import { readerId, takeTurn } from '../../files/downloads';
import { findUser } from '../../people/users';
import type { Outbound } from '../outbound/outbound';
import { findTitle } from '../titles';
import { RefusedBySource, Relay } from './relay';
import { YouTubeResolver, type YouTubeVideo, youTubeFailure } from './youTubeResolver';

/** Links of the standalone player may be long: some hosts sign theirs. */
const MAX_LINK_LENGTH = 8000;

/** Media elements can't send the token, so these routes check a signature themselves. */
const SIGNED = { config: { open: true } };

/** What the server fetches for players: outside media, titles, and YouTube's streams. */
export function streams(server: Server, outbound: Outbound): void {
  const { http } = server;
  const relay = new Relay(outbound, server.now);
  const youTube = new YouTubeResolver(server);

  http.get('/api/media/proxy', SIGNED, async (request, reply) => {
    // The listener is checked before the link is read, so a request without access gets 401
    // whatever its link.
    await relay.stream({ userId: await listenerId(server, request), url: readLink(request) }, reply);
  });

  http.get('/api/media/resolve-meta', async (request) => {
    return (await findTitle(outbound, request.caller.id, readLink(request))) ?? { resolved: false };
  });

  http.get('/api/media/yt-resolve', async (request) => {
    const videoId = new Fields(request.query).text('v', MAX_LINK_LENGTH) || extractYouTubeVideoId(readLink(request));
    const { formats, ...details } = await youTube.resolve(videoId, request.caller.id);
    // No query in these paths: only the path is signed.
    const qualities = formats.map(({ id, height }) => {
      return { id, label: id, height, src: `/api/media/yt-stream/${videoId}/${id}` };
    });
    // The resolver sorts formats from the highest down, so the default stream is the best one.
    return { ok: true, videoId, ...details, streamUrl: qualities[0]?.src, qualities };
  });

  http.get<{ Params: { videoId: string; quality: string } }>(
    '/api/media/yt-stream/:videoId/:quality',
    SIGNED,
    async (request, reply) => {
      const userId = await listenerId(server, request);
      const { videoId, quality } = request.params;
      // Looks the quality up in the video it is given, because a renewed answer has new addresses
      // and may lack that height.
      const stream = ({ formats }: YouTubeVideo) => {
        const format = formats.find(({ id }) => id === quality);
        if (!format) throw youTubeFailure('no_stream');
        return relay.stream({ userId, url: format.url, headers: format.headers }, reply);
      };

      const video = await youTube.resolve(videoId, userId);
      try {
        await stream(video);
      } catch (error) {
        // A second attempt can use the same reply, since the relay throws only before sending. It
        // happens once: another 403 goes to the player as 502.
        const hasExpired = error instanceof RefusedBySource && error.sourceStatus === 403;
        if (!hasExpired) throw error;
        await stream(await youTube.renew(videoId, userId, video));
      }
    },
  );
}

function readLink({ query }: FastifyRequest): string {
  return new Fields(query).text('url', MAX_LINK_LENGTH, 'Слишком длинная ссылка').trim();
}

/** Players tell a missing authorisation by 401. A signature lasts for hours, but not beyond its account. */
async function listenerId(server: Server, request: FastifyRequest): Promise<string> {
  try {
    const userId = readerId(server, request);
    await takeTurn(userId);
    // Looked up after the wait, so an account removed meanwhile is refused.
    if (findUser(server, userId)) return userId;
  } catch (error) {
    // Any refusal above ends in the same 401 as a missing account; other errors pass through.
    if (!(error instanceof Refusal)) throw error;
  }
  throw unauthorized('Нет доступа к медиапотоку');
}
