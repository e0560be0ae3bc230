import { PARTY_MEDIA_PREFIX, type WatchPartyTrack } from '../../../protocol/media/party';
import type { MediaTrack } from '../engine/playerState';
import { withStream } from '../engine/tracks';
import type { MediaAccess } from '../links/mediaAccess';
import type { YouTubeStream } from '../links/youTubeStream';

type Server = Pick<MediaAccess['server'], 'getAuthToken' | 'resolveUrl'>;

/** A media element can't send headers, so the party's own files carry the token in their address. */
function resolveWatchPartyMediaSrc(src: string, server: Server): string {
  if (!src.startsWith(PARTY_MEDIA_PREFIX)) return src;
  const token = server.getAuthToken();
  const separator = src.includes('?') ? '&' : '?';
  return server.resolveUrl(token ? `${src}${separator}token=${encodeURIComponent(token)}` : src);
}

/** An entry of the party's queue for the engine. With a stream from the server, a YouTube video plays in the element. */
export function toMediaTrack(entry: WatchPartyTrack, server: Server, stream?: YouTubeStream): MediaTrack {
  const { addedByUserId: _adder, titleResolving: _resolving, addedByName, ...shared } = entry;
  const track: MediaTrack = {
    ...shared,
    artist: entry.artist || (addedByName && `Добавил: ${addedByName}`),
    src: resolveWatchPartyMediaSrc(entry.src, server),
    isObjectUrl: false,
  };
  return stream ? withStream(track, { ...stream, src: stream.streamUrl }) : track;
}

export function youTubeVideoOf(track: MediaTrack | null): string | null {
  return (track?.embedProvider === 'youtube' && track.youtubeVideoId) || null;
}
