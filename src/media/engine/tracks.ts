/*
 * Turns local files and links into tracks, and later fills them in with looked-up details or a
 * playable stream. The later steps return copies with the same id, which is how replaceEntry finds
 * the entry to swap.
 */
import { type MediaKind, parseMediaUrl } from '../../../protocol/media/links';
import type { ResolvedMediaMeta } from '../../../protocol/media/titles';
import type { QualityOption } from '../links/quality';
import type { MediaTrack } from './playerState';

export interface NativeStream {
  src: string;
  title?: string;
  artist?: string;
  duration?: number;
  qualities?: QualityOption[];
}

/**
 * Decides for files whose reported type isn't a video one, for instance when it is empty.
 */
const VIDEO_FILE_NAME_RE = /\.(?:mp4|webm|mkv|mov|avi|m4v)(?:\?|$)/i;

/**
 * The slice skips the leading "0." and keeps at most four characters.
 */
const randomSuffix = () => Math.random().toString(36).slice(2, 6);

/**
 * `position` keeps ids apart for files added within one millisecond. Only the last extension is
 * cut, so "a.b.mp4" becomes "a.b"; a name like ".mp4" would become empty and is kept whole.
 */
export function trackFromFile(file: File, position: number): MediaTrack {
  return {
    id: `trk_${Date.now()}_${position}_${randomSuffix()}`,
    title: file.name.replace(/\.[^.]+$/, '') || file.name,
    artist: file.type || 'Локальный файл',
    kind: file.type.startsWith('video/') || VIDEO_FILE_NAME_RE.test(file.name) ? 'video' : 'audio',
    src: URL.createObjectURL(file),
    isObjectUrl: true,
  };
}

export function trackFromLink(link: string, title?: string, kind?: MediaKind): MediaTrack {
  // `normalizedUrl` is taken out because a track has no such field; it becomes both addresses
  // instead.
  const { normalizedUrl, ...parsed } = parseMediaUrl(link);
  return {
    ...parsed,
    id: `url_${Date.now()}_${randomSuffix()}`,
    title: title?.trim() || parsed.title,
    kind: kind ?? parsed.kind,
    src: normalizedUrl,
    originalSrc: normalizedUrl,
    isObjectUrl: false,
  };
}

/**
 * The looked-up title always wins, but a duration already known stays: 0 with a found 180 gives
 * 180, while 200 remains 200. An embedded track also keeps its kind.
 */
export function withMeta(track: MediaTrack, meta: ResolvedMediaMeta): MediaTrack {
  return {
    ...track,
    title: meta.title,
    artist: meta.artist || track.artist,
    duration: track.duration || meta.duration || 0,
    kind: track.embedProvider ? track.kind : (meta.kind ?? track.kind),
  };
}

/** It has none, or only the placeholder of a YouTube link. */
export const lacksTitle = ({ title }: { title: string }): boolean => !title || title.startsWith('YouTube (');

/** An embedded track as one that the element plays. */
export function withStream(track: MediaTrack, stream: NativeStream): MediaTrack {
  // Clearing `embedUrl` is what lets playsInElement accept the track. Both addresses become the
  // stream's, so throughProxy would work from the stream and not from the page's link. The
  // stream's title replaces only a missing or placeholder one.
  return {
    ...track,
    src: stream.src,
    originalSrc: stream.src,
    embedProvider: undefined,
    embedUrl: undefined,
    usingProxy: false,
    qualities: stream.qualities?.length ? stream.qualities : track.qualities,
    title: (lacksTitle(track) && stream.title) || track.title,
    artist: stream.artist || track.artist,
    duration: stream.duration || track.duration || 0,
  };
}
