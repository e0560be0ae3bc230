import { createStore } from 'zustand/vanilla';
import { browserStorage } from '../../../core/native/storage';
import { announceMedia, onMediaEvent } from './mediaEvents';

const PLAYBACK_RATE_STORAGE_KEY = 'qel_voice_playback_rate';

const RATES = [1, 1.5, 2] as const;
export type PlaybackRate = (typeof RATES)[number];

function loadSavedPlaybackRate(): PlaybackRate {
  const saved = browserStorage.getItem(PLAYBACK_RATE_STORAGE_KEY);
  return RATES.find((rate) => String(rate) === saved) ?? 1;
}

/** The one speed of all voice and round video notes. */
export const playbackRate = createStore<PlaybackRate>(loadSavedPlaybackRate);

onMediaEvent('qel:playback-rate-changed', (changed) => {
  const known = RATES.find((rate) => rate === changed);
  if (known) playbackRate.setState(known, true);
});

export function savePlaybackRate(rate: PlaybackRate): void {
  try {
    browserStorage.setItem(PLAYBACK_RATE_STORAGE_KEY, String(rate));
  } catch {
    // Then it holds until the page is closed.
  }
  announceMedia('qel:playback-rate-changed', rate);
}

/** 1 → 1.5 → 2 → 1. */
export function cycleRate(): void {
  const next = RATES.indexOf(playbackRate.getState()) + 1;
  savePlaybackRate(RATES[next] ?? 1);
}
