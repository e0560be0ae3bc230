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

const DEFAULT_INPUT: AudioDeviceOption = { id: 'default', label: 'Микрофон по умолчанию' };
const DEFAULT_OUTPUT: AudioDeviceOption = { id: 'default', label: 'По умолчанию в системе' };
const SPEAKER: AudioDeviceOption = { id: 'speaker', label: 'Динамик (громкая связь)' };
const EARPIECE: AudioDeviceOption = { id: 'earpiece', label: 'Разговорный динамик (ухо)' };

/** What can be told before the platform has answered. */
export const expectedAudioDevices: AudioDevices = {
  inputs: [DEFAULT_INPUT],
  outputs: [isNative ? SPEAKER : DEFAULT_OUTPUT],
};

/** What a person can speak into and hear from. Names come only once a microphone was allowed. Never fails. */
export async function loadAudioDevices(): Promise<AudioDevices> {
  const devices = await listDevices();
  return {
    inputs: [DEFAULT_INPUT, ...optionsOf(devices, 'audioinput', 'Микрофон')],
    outputs: isNative
      ? await listRoutes()
      : [DEFAULT_OUTPUT, ...optionsOf(devices, 'audiooutput', 'Динамики / Наушники')],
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
    .map(({ deviceId, label }) => ({ id: deviceId, label: label || `${nameless} #${++count}` }));
}
