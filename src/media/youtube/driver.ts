import { MAX_TITLE_LENGTH } from '../../../protocol/media/titles';
import { readNumber, readRecord, readText } from '../../../protocol/untrusted';

/** YouTube's own codes. */
export const PLAYER_STATE = { unstarted: -1, ended: 0, playing: 1, paused: 2, buffering: 3, cued: 5 } as const;

/** Errors of the embedded player alone: the video itself may still play from the server. */
export const SERVER_FALLBACK_CODES: readonly number[] = [5, 101, 150, 153];

export interface YouTubeStatus {
  state: number;
  currentTime: number;
  /** 0 until known. */
  duration: number;
  /** Empty until known, and in "timeupdate". */
  title: string;
  author: string;
}

/** "timeupdate" comes every 500 ms from "ready" on, and at once after a seek. */
export type YouTubeEvent =
  ({ event: 'ready' | 'stateChange' | 'timeupdate' } & YouTubeStatus) | { event: 'error'; code: number };

export interface YouTubeDriverOptions {
  videoId: string;
  autoplay: boolean;
  /** Names the frame for screen readers. */
  title?: string;
  /** Only the plain embed takes it. */
  quality?: string;
  onEvent(event: YouTubeEvent): void;
}

/**
 * One video in YouTube's player. Commands before "ready" are dropped, and none throws. When the player's
 * script can't be had, the plain embed shows instead: it never gets ready.
 */
export interface YouTubeDriver {
  play(): void;
  pause(): void;
  seekTo(seconds: number): void;
  setPlaybackRate(rate: number): void;
  /** 0 to 1, as the engine has it. */
  setVolume(volume: number, muted: boolean): void;
  getCurrentTime(): number;
  /** Leaves the container as it was. No event comes afterwards. */
  destroy(): void;
}

export type CreateYouTubeDriver = (container: HTMLElement, options: YouTubeDriverOptions) => YouTubeDriver;

/** Both drivers hear from code that isn't ours. */
export function readYouTubeEvent(input: unknown): YouTubeEvent | null {
  const { event, code, state, currentTime, duration, title, author } = readRecord(input) ?? {};
  if (event === 'error') return { event, code: readNumber(code) ?? 0 };
  if (event !== 'ready' && event !== 'stateChange' && event !== 'timeupdate') return null;
  return {
    event,
    state: readNumber(state) ?? PLAYER_STATE.unstarted,
    currentTime: readNumber(currentTime) ?? 0,
    duration: readNumber(duration) ?? 0,
    title: readText(title).slice(0, MAX_TITLE_LENGTH),
    author: readText(author).slice(0, MAX_TITLE_LENGTH),
  };
}
