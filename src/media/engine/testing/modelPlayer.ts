import { type FollowMemory, follow, NEW_FOLLOWER, type Occasion, occasionOf, openTrack } from '../follow';
import type { PendingRemoteSync } from '../remoteSync';

interface Line {
  /** What a seek takes that must load its place. */
  seekMs: number;
  /** How many seconds of the film arrive in one. */
  speed: number;
}

/** What is left to do in a place that is loaded. */
const LOADED_SEEK_MS = 50;

const ranges = (start: number, end: number): TimeRanges => ({ length: 1, start: () => start, end: () => end });

/** A player whose time moves with a clock, behind a line of its own. It follows a party as the real one does. */
export function createModelPlayer(now: () => number, line: Line = { seekMs: 0, speed: 2 }, duration = 600) {
  /** Where the film was then. */
  let [place, placedAt] = [0, now()];
  let [loadedFrom, loadingSince] = [0, now()];
  let [paused, playbackRate] = [true, 1];
  let remote: PendingRemoteSync | null = null;
  let memory: FollowMemory = NEW_FOLLOWER;
  const jumps: number[] = [];

  const isSeeking = () => now() < placedAt;
  const loadedTo = () => Math.min(duration, loadedFrom + 1 + (Math.max(0, now() - loadingSince) / 1000) * line.speed);
  const getTime = () => {
    if (paused || isSeeking()) return place;
    return Math.min(loadedTo(), place + ((now() - placedAt) / 1000) * playbackRate);
  };
  const settle = () => {
    if (!isSeeking()) [place, placedAt] = [getTime(), now()];
  };

  function seek(seconds: number): void {
    jumps.push(seconds - getTime());
    const isLoaded = loadedFrom <= seconds && seconds <= loadedTo();
    [place, placedAt] = [seconds, now() + (isLoaded ? Math.min(line.seekMs, LOADED_SEEK_MS) : line.seekMs)];
    if (!isLoaded) [loadedFrom, loadingSince] = [seconds, placedAt];
  }

  function catchUp(occasion: Occasion): void {
    if (!remote) return;
    const player = {
      duration,
      currentTime: getTime(),
      paused,
      ended: getTime() >= duration,
      playbackRate,
      seeking: isSeeking(),
      readyState: isSeeking() || getTime() >= loadedTo() ? 1 : 4,
      seekable: ranges(0, duration),
      buffered: ranges(loadedFrom, loadedTo()),
    };
    const step = follow({ player, isOutside: false, remote, occasion, memory, now: now() });
    const { seekTo, transport } = step.correction;
    memory = step.memory;
    settle();
    playbackRate = step.correction.playbackRate ?? playbackRate;
    if (transport) paused = transport === 'pause';
    if (seekTo !== undefined) seek(seekTo);
  }

  return {
    getTime,
    /** By how much it has jumped, each time. */
    jumps,
    seek,
    setPaused(isPaused: boolean): void {
      settle();
      paused = isPaused;
    },
    open(): void {
      memory = openTrack(memory);
      remote = null;
      [place, placedAt, loadedFrom, loadingSince] = [0, now(), 0, now()];
    },
    follow(next: PendingRemoteSync): void {
      const occasion = occasionOf(next, remote, now());
      remote = next;
      catchUp(occasion);
    },
    catchUp,
  };
}
