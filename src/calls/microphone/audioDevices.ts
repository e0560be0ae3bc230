import { nativeGetAudioRoutes } from '../../core/native/callAudio';
import { isNative } from '../../core/native/shell';
import { audioPreferences } from '../preferences';
import { findRoute } from '../session/shellCall';

export interface AudioDeviceOption {
  id: string;
  label: string;
}

export interface AudioDevices {
  inputs: AudioDeviceOption[];
  outputs: AudioDeviceOption[];
}

/** Where a list of devices is shown. */
export type DeviceListPlace = 'settings' | 'call';

interface DeviceLabels {
  defaultOutput: string;
  /** For devices without a name: a number follows. */
  input: string;
  output: string;
}

const LABELS = {
  settings: { defaultOutput: 'По умолчанию в системе', input: 'Микрофон #', output: 'Динамики / Наушники #' },
  call: { defaultOutput: 'Устройство вывода по умолчанию', input: 'Микрофон ', output: 'Динамик / Наушники ' },
} satisfies Record<DeviceListPlace, DeviceLabels>;

const DEFAULT_INPUT: AudioDeviceOption = { id: 'default', label: 'Микрофон по умолчанию' };
const SPEAKER: AudioDeviceOption = { id: 'speaker', label: 'Динамик (громкая связь)' };
const EARPIECE: AudioDeviceOption = { id: 'earpiece', label: 'Разговорный динамик (ухо)' };

/** What can be told before the platform has answered. */
export function expectedAudioDevices(place: DeviceListPlace): AudioDevices {
  return {
    inputs: [DEFAULT_INPUT],
    outputs: [isNative ? SPEAKER : { id: 'default', label: LABELS[place].defaultOutput }],
  };
}

/** What a person can speak into and hear from. Names come only once a microphone was allowed. Never fails. */
export async function getAudioDevices(place: DeviceListPlace): Promise<AudioDevices> {
  const { inputs, outputs } = expectedAudioDevices(place);
  const devices = await listDevices();
  return {
    inputs: [...inputs, ...optionsOf(devices, 'audioinput', LABELS[place].input)],
    outputs: isNative ? await listRoutes() : [...outputs, ...optionsOf(devices, 'audiooutput', LABELS[place].output)],
  };
}

/** Tells when something was plugged in or pulled out. The returned function ends it. */
export function onAudioDevicesChange(listener: () => void): () => void {
  navigator.mediaDevices?.addEventListener('devicechange', listener);
  return () => navigator.mediaDevices?.removeEventListener('devicechange', listener);
}

async function listDevices(): Promise<MediaDeviceInfo[]> {
  try {
    return await navigator.mediaDevices.enumerateDevices();
  } catch {
    return [];
  }
}

/** In the Android shell the phone decides where a call is heard. */
async function listRoutes(): Promise<AudioDeviceOption[]> {
  const known = await nativeGetAudioRoutes();
  const { outputId } = audioPreferences.getState();
  const used = findRoute(outputId, known);
  // Headphones that went away have left the sound to something else.
  if (used !== outputId) audioPreferences.set({ outputId: used });
  return known.routes.length > 0 ? known.routes : [SPEAKER, EARPIECE];
}

function optionsOf(devices: MediaDeviceInfo[], wanted: MediaDeviceKind, nameless: string): AudioDeviceOption[] {
  let count = 0;
  return devices
    .filter(({ kind, deviceId }) => kind === wanted && deviceId !== '' && deviceId !== 'default')
    .map(({ deviceId, label }) => ({ id: deviceId, label: label || `${nameless}${++count}` }));
}
