import { useSyncExternalStore } from 'react';
import { createStore } from 'zustand/vanilla';
import { isNative } from '../core/native/shell';
import { browserStorage } from '../core/native/storage';
import type { TextStorage } from '../core/platform';
import { isVoiceQuality, type VoiceQuality } from './manager/quality';

export type CameraFacing = 'user' | 'environment';

/** What a person has chosen for calls on this device. */
export interface AudioPreferences {
  /** A device's id, or "default". */
  inputId: string;
  /** A device's id or "default"; in the Android shell, the id of a route. */
  outputId: string;
  noiseSuppression: boolean;
  /** 0 to 100. */
  noiseSuppressionLevel: number;
  /** Of all others together, in percent, up to 200. */
  volume: number;
  /** Of single persons, by their ids. */
  peerVolumes: Record<string, number>;
  quality: VoiceQuality;
  /** The camera that a call opens first. */
  camera: CameraFacing;
}

export interface AudioPreferenceStore {
  getState(): AudioPreferences;
  /** Keeps the choices, and tells whoever follows them. */
  set(chosen: Partial<AudioPreferences>): void;
  subscribe(listener: (now: AudioPreferences, before: AudioPreferences) => void): () => void;
}

/** How a value looks in the storage. */
interface Form<Value> {
  read(text: string): Value;
  write(value: Value): string;
}

interface Preference<Value> {
  usual: Value;
  /** The first that is there counts. All are written: the layouts once had names of their own. */
  keys: [name: string, form: Form<Value>][];
}

const id: Form<string> = { read: (text) => text || 'default', write: String };
const trueOrFalse: Form<boolean> = { read: (text) => text === 'true', write: String };
const oneOrZero: Form<boolean> = { read: (text) => text !== '0', write: (on) => (on ? '1' : '0') };
const level: Form<number> = { read: (text) => readLevel(text, 75), write: String };
/** Who once turned everything off would take the next call for broken. */
const volume: Form<number> = { read: (text) => (Number(text) > 0 ? Math.min(200, Number(text)) : 100), write: String };
const volumes: Form<Record<string, number>> = { read: readVolumes, write: JSON.stringify };
const camera: Form<CameraFacing> = {
  read: (text) => (text === 'environment' ? 'environment' : 'user'),
  write: String,
};
const quality: Form<VoiceQuality> = { read: (text) => (isVoiceQuality(text) ? text : 'studio'), write: String };

const PREFERENCES: { [Name in keyof AudioPreferences]: Preference<AudioPreferences[Name]> } = {
  inputId: {
    usual: 'default',
    keys: [
      ['qel_audio_input', id],
      ['qel_m_input_id', id],
    ],
  },
  outputId: {
    usual: isNative ? 'speaker' : 'default',
    keys: [
      ['qel_audio_output', id],
      ['qel_m_output_id', id],
    ],
  },
  noiseSuppression: {
    usual: true,
    keys: [
      ['qel_noise_suppression', trueOrFalse],
      ['qel_m_ns', oneOrZero],
    ],
  },
  noiseSuppressionLevel: {
    usual: 75,
    keys: [
      ['qel_ns_level', level],
      ['qel_m_ns_level', level],
    ],
  },
  volume: {
    usual: 100,
    keys: [
      ['qel_output_volume', volume],
      ['qel_m_volume', volume],
    ],
  },
  peerVolumes: {
    usual: {},
    keys: [
      ['qel_peer_volumes', volumes],
      ['qel_m_peer_vols', volumes],
    ],
  },
  quality: { usual: 'studio', keys: [['qel_voice_quality', quality]] },
  camera: { usual: 'user', keys: [['qel_call_default_camera', camera]] },
};
const NAMES = Object.keys(PREFERENCES) as (keyof AudioPreferences)[];

export function createAudioPreferences(storage: TextStorage): AudioPreferenceStore {
  function load<Name extends keyof AudioPreferences>(name: Name): AudioPreferences[Name] {
    for (const [key, form] of PREFERENCES[name].keys) {
      const text = storage.getItem(key);
      if (text !== null) return form.read(text);
    }
    return PREFERENCES[name].usual;
  }

  function save<Name extends keyof AudioPreferences>(name: Name, value: AudioPreferences[Name]): void {
    try {
      for (const [key, form] of PREFERENCES[name].keys) storage.setItem(key, form.write(value));
    } catch {
      // Then it holds until the page closes.
    }
  }

  const loaded = Object.fromEntries(NAMES.map((name) => [name, load(name)]));
  const store = createStore(() => loaded as unknown as AudioPreferences);
  return {
    getState: store.getState,
    subscribe: store.subscribe,
    set(chosen) {
      store.setState(chosen);
      for (const name of NAMES) if (name in chosen) save(name, store.getState()[name]);
    },
  };
}

/** A whole number from 0 to 100, whatever comes. */
export function readLevel(value: unknown, otherwise: number): number {
  const level = Number(value);
  return Number.isFinite(level) ? Math.min(100, Math.max(0, Math.round(level))) : otherwise;
}

/** People have long ids with hyphens; what stands under others belonged to connections that are gone. */
function readVolumes(text: string): Record<string, number> {
  try {
    const stored = Object.entries(JSON.parse(text) as Record<string, unknown>);
    const known = stored.filter(([person, percent]) => person.includes('-') && Number.isFinite(Number(percent)));
    return Object.fromEntries(known.map(([person, percent]) => [person, Math.min(200, Math.max(0, Number(percent)))]));
  } catch {
    return {};
  }
}

export const audioPreferences = createAudioPreferences(browserStorage);

export function useAudioPreference<Name extends keyof AudioPreferences>(name: Name): AudioPreferences[Name] {
  return useSyncExternalStore(audioPreferences.subscribe, () => audioPreferences.getState()[name]);
}
