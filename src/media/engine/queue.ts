import type { RepeatMode } from '../../../protocol/media/party';
import { buildQualityOptions } from '../links/quality';
import { EMPTY_QUEUE, type MediaPlayerState, type MediaTrack, playsInElement, type StateChange } from './playerState';

/** Later than this, "previous" means the start of the same track. */
const RESTART_AFTER_SEC = 3;

export const NEXT_REPEAT_MODE = { off: 'all', all: 'one', one: 'off' } satisfies Record<RepeatMode, RepeatMode>;

/** That entry becomes current, at its start. `playing` is left to the element. */
export function selectEntry(queue: readonly MediaTrack[], index: number): StateChange {
  const track = queue[index];
  if (!track) return { ...EMPTY_QUEUE, queue };
  const { playing: _, ...reset } = EMPTY_QUEUE;
  return {
    ...reset,
    queue,
    currentIndex: index,
    currentTrack: track,
    duration: track.duration ?? 0,
    loading: playsInElement(track),
    availableQualities: buildQualityOptions(track, 0, 0),
  };
}

/** Another queue around the same current track. */
function keepCurrent({ currentTrack }: MediaPlayerState, queue: readonly MediaTrack[]): StateChange {
  const currentIndex = queue.findIndex(({ id }) => id === currentTrack?.id);
  return { queue, currentIndex, currentTrack: queue[currentIndex] ?? null };
}

export function replaceEntry(state: MediaPlayerState, track: MediaTrack): StateChange {
  const queue = state.queue.map((entry) => (entry.id === track.id ? track : entry));
  return keepCurrent(state, queue);
}

export function moveEntry(state: MediaPlayerState, from: number, to: number): StateChange {
  const track = state.queue[from];
  if (!track || !state.queue[to] || from === to) return {};
  const others = state.queue.filter((entry) => entry !== track);
  return keepCurrent(state, [...others.slice(0, to), track, ...others.slice(to)]);
}

/** The entry after a removed current one takes its place, else the one before it. */
export function removeEntry(state: MediaPlayerState, trackId: string): StateChange {
  const queue = state.queue.filter(({ id }) => id !== trackId);
  if (state.currentTrack?.id !== trackId) return keepCurrent(state, queue);
  return selectEntry(queue, Math.min(state.currentIndex, queue.length - 1));
}

/** null at the end of the queue. Repeat "one" only matters when a track ends by itself. */
export function nextIndex({ queue, currentIndex, shuffle, repeat }: MediaPlayerState, random: number): number | null {
  if (queue.length === 0) return null;
  if (shuffle && queue.length > 1) {
    const others = [...queue.keys()].filter((index) => index !== currentIndex);
    return others[Math.floor(random * others.length)] ?? null;
  }
  if (currentIndex + 1 < queue.length) return currentIndex + 1;
  return repeat === 'all' ? 0 : null;
}

export function previousIndex({ queue, currentIndex, currentTime, repeat }: MediaPlayerState): number | 'restart' {
  if (currentTime > RESTART_AFTER_SEC) return 'restart';
  if (currentIndex > 0) return currentIndex - 1;
  return repeat === 'all' ? queue.length - 1 : 0;
}
