import type { EmbedProvider, MediaKind } from '../../../protocol/media/links';
import type { RepeatMode } from '../../../protocol/media/party';
import type { QualityOption } from '../links/quality';

/** Never changed in place. */
export interface MediaTrack {
  id: string;
  title: string;
  artist: string;
  kind: MediaKind;
  /** What the element loads. It may carry the token: never show or copy it. */
  src: string;
  /** The link as it was added, also when `src` has become the proxy's. */
  originalSrc?: string;
  embedProvider?: EmbedProvider;
  /** Such a track plays in its service's frame, never in the element. */
  embedUrl?: string;
  youtubeVideoId?: string;
  qualities?: QualityOption[];
  duration?: number;
  /** `src` is an object URL that the engine must revoke. */
  isObjectUrl: boolean;
  usingProxy?: boolean;
}

export type VisualizerMode = 'bars' | 'wave' | 'off';

/** Times are seconds. Lists and tracks keep their identity until they change. */
export interface MediaPlayerState {
  queue: readonly MediaTrack[];
  /** -1 without a current track. */
  currentIndex: number;
  currentTrack: MediaTrack | null;
  playing: boolean;
  loading: boolean;
  error: string | null;
  currentTime: number;
  duration: number;
  buffered: number;
  volume: number;
  muted: boolean;
  playbackRate: number;
  repeat: RepeatMode;
  shuffle: boolean;
  eqGains: readonly number[];
  eqPresetId: string;
  visualizerMode: VisualizerMode;
  videoWidth: number;
  videoHeight: number;
  availableQualities: readonly QualityOption[];
  selectedQuality: string;
  /** The picture's size at the selected quality. */
  effectiveWidth: number;
  effectiveHeight: number;
}

export type StateChange = Partial<MediaPlayerState>;

export const NO_PICTURE = {
  videoWidth: 0,
  videoHeight: 0,
  availableQualities: [],
  selectedQuality: 'auto',
  effectiveWidth: 0,
  effectiveHeight: 0,
} satisfies StateChange;

/** Everything but the listener's settings. */
export const EMPTY_QUEUE = {
  ...NO_PICTURE,
  queue: [],
  currentIndex: -1,
  currentTrack: null,
  playing: false,
  loading: false,
  error: null,
  currentTime: 0,
  duration: 0,
  buffered: 0,
} satisfies StateChange;

export const INITIAL_STATE: MediaPlayerState = {
  ...EMPTY_QUEUE,
  volume: 0.85,
  muted: false,
  playbackRate: 1,
  repeat: 'off',
  shuffle: false,
  eqGains: [0, 0, 0, 0, 0],
  eqPresetId: 'flat',
  visualizerMode: 'bars',
};

export function playsInElement(track: MediaTrack | null | undefined): boolean {
  return Boolean(track?.src && !track.embedUrl);
}

export function linkOf(track: MediaTrack): string {
  return track.originalSrc || track.src;
}
