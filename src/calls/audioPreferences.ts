import { useSyncExternalStore } from 'react';
import { browserStorage } from '../core/native/storage';
import type { TextStorage } from '../core/platform';
import { clamp } from '../core/tools/clamp';
import { createPreferences, type Preferences, storedUnderKeys } from '../core/tools/preferences';
import { flag, json, oneOf, storedValue, type TextForm } from '../core/tools/storedValue';
import { QUALITY_PRESETS, type VoiceQuality } from './manager/voiceQuality';

/** How a person wants calls to sound on this device. The devices for it stand in `devices/chosenDevices`. */
export interface AudioPreferences {
  noiseSuppression: boolean;
  /** 0 to 100. */
  noiseSuppressionLevel: number;
  /** Of all others together, in percent, up to 200. */
  volume: number;
  /** Of single persons, by their ids. */
  peerVolumes: Record<string, number>;
  quality: VoiceQuality;
}

const trueOrFalse: TextForm<boolean> = { read: (text) => text === 'true', write: String };
const level: TextForm<number> = { read: (text) => readLevel(text, 75), write: String };
const volume: TextForm<number> = {
  // Who once turned everything off would take the next call for broken.
  read: (text) => (Number(text) > 0 ? Math.min(200, Number(text)) : 100),
  write: String,
};
const volumes = json(readVolumes);
const quality = oneOf(Object.keys(QUALITY_PRESETS) as VoiceQuality[]);

export function createAudioPreferences(storage: TextStorage): Preferences<AudioPreferences> {
  return createPreferences({
    noiseSuppression: storedUnderKeys({
      storage,
      forms: { qel_noise_suppression: trueOrFalse, qel_m_ns: flag },
      otherwise: true,
    }),
    noiseSuppressionLevel: storedUnderKeys({
      storage,
      forms: { qel_ns_level: level, qel_m_ns_level: level },
      otherwise: 75,
    }),
    volume: storedUnderKeys({ storage, forms: { qel_output_volume: volume, qel_m_volume: volume }, otherwise: 100 }),
    peerVolumes: storedUnderKeys({
      storage,
      forms: { qel_peer_volumes: volumes, qel_m_peer_vols: volumes },
      otherwise: {},
    }),
    quality: storedValue({ storage, key: 'qel_voice_quality', form: quality, otherwise: 'studio' }),
  });
}

/** A whole number from 0 to 100, whatever comes. */
export function readLevel(value: unknown, otherwise: number): number {
  const level = Number(value);
  return Number.isFinite(level) ? clamp(Math.round(level), 0, 100) : otherwise;
}

/** People have long ids with hyphens; what stands under others belonged to connections that are gone. */
function readVolumes(stored: unknown): Record<string, number> {
  const known = Object.entries(stored ?? {}).filter(
    ([person, percent]) => person.includes('-') && Number.isFinite(Number(percent)),
  );
  return Object.fromEntries(known.map(([person, percent]) => [person, clamp(Number(percent), 0, 200)]));
}

export const audioPreferences = createAudioPreferences(browserStorage);

export function useAudioPreference<Name extends keyof AudioPreferences>(name: Name): AudioPreferences[Name] {
  return useSyncExternalStore(audioPreferences.subscribe, () => audioPreferences.getState()[name]);
}
