/*
 * Holds one playback speed in a store that starts from the saved value. A new choice is saved and
 * announced, and it is the listener for that announcement that changes the store.
 */
import { createStore } from 'zustand/vanilla';
import { browserStorage } from '../../../core/native/storage';
import { oneOf, storedValue } from '../../../core/tools/storedValue';
import { announceMedia, onMediaEvent } from './mediaEvents';

const RATES = [1, 1.5, 2] as const;
export type PlaybackRate = (typeof RATES)[number];

const saved = storedValue<PlaybackRate>({
  storage: browserStorage,
  key: 'qel_voice_playback_rate',
  form: oneOf(RATES),
  otherwise: 1,
});

/** The one speed of all voice and round video notes. */
export const playbackRate = createStore<PlaybackRate>(saved.load);

onMediaEvent('qel:playback-rate-changed', (changed) => {
  // A value outside `RATES` finds nothing and leaves the speed as it is.
  const known = RATES.find((rate) => rate === changed);
  if (known) playbackRate.setState(known, true);
});

export function savePlaybackRate(rate: PlaybackRate): void {
  saved.save(rate);
  announceMedia('qel:playback-rate-changed', rate);
}

/** 1 → 1.5 → 2 → 1. */
export function cycleRate(): void {
  // At 2 the index is 2, so `next` is 3, past the end, and the fallback gives 1.
  const next = RATES.indexOf(playbackRate.getState()) + 1;
  savePlaybackRate(RATES[next] ?? 1);
}
