import { nativeGetAudioRoutes } from '../core/native/callAudio';
import { isNative } from '../core/native/shell';
import { findRoute } from './audioOutput';
import { chosenDevices } from './chosenDevices';
import { stopTracks } from './openDevices';

export interface AudioDeviceOption {
  id: string;
  label: string;
}

export interface AudioDevices {
  inputs: AudioDeviceOption[];
  outputs: AudioDeviceOption[];
}

/** Where a list of devices is shown. */
export type DeviceListPlace = 'settings' | 'call' | 'wideCall';

interface DeviceLabels {
  defaultInput: string;
  defaultOutput: string;
  /** For devices without a name: a number follows. */
  input: string;
  output: string;
  /** That number is the position in the list. Otherwise only devices without a name are counted. */
  numbersByPosition?: boolean;
}

const LABELS: Record<DeviceListPlace, DeviceLabels> = {
  settings: {
    defaultInput: 'Микрофон по умолчанию',
    defaultOutput: 'По умолчанию в системе',
    input: 'Микрофон #',
    output: 'Динамики / Наушники #',
  },
  call: {
    defaultInput: 'Микрофон по умолчанию',
    defaultOutput: 'Устройство вывода по умолчанию',
    input: 'Микрофон ',
    output: 'Динамик / Наушники ',
  },
  wideCall: {
    defaultInput: 'По умолчанию в системе',
    defaultOutput: 'По умолчанию в системе',
    input: 'Микрофон #',
    output: 'Динамики / Наушники #',
    numbersByPosition: true,
  },
};

const SPEAKER: AudioDeviceOption = { id: 'speaker', label: 'Динамик (громкая связь)' };
const EARPIECE: AudioDeviceOption = { id: 'earpiece', label: 'Разговорный динамик (ухо)' };

/** What can be told before the platform has answered. */
export function expectedAudioDevices(place: DeviceListPlace): AudioDevices {
  return {
    inputs: [{ id: 'default', label: LABELS[place].defaultInput }],
    outputs: [isNative ? SPEAKER : { id: 'default', label: LABELS[place].defaultOutput }],
  };
}

/** What a person can speak into and hear from. Names come only once a microphone was allowed. Never fails. */
export async function getAudioDevices(place: DeviceListPlace): Promise<AudioDevices> {
  const { inputs, outputs } = expectedAudioDevices(place);
  const devices = await listDevices();
  return {
    inputs: [...inputs, ...optionsOf(devices, 'input', LABELS[place])],
    outputs: isNative ? await listRoutes() : [...outputs, ...optionsOf(devices, 'output', LABELS[place])],
  };
}

/** Where the browser hides the names of devices, opens a microphone for a moment, which asks for the permission. */
export async function revealDeviceNames(): Promise<void> {
  if ((await listDevices()).some(({ label }) => label.trim())) return;
  try {
    stopTracks(await navigator.mediaDevices.getUserMedia({ audio: true }));
  } catch {
    // Refused: the devices stay without names.
  }
}

/** Without the permission a browser names no ids at all, and that says nothing about the chosen device. */
export function isUnplugged(chosenId: string, options: AudioDeviceOption[]): boolean {
  return options.some(({ id }) => id !== 'default') && !options.some(({ id }) => id === chosenId);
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
  const { outputId } = chosenDevices.getState();
  const used = findRoute(outputId, known);
  // Headphones that went away have left the sound to something else.
  if (used !== outputId) chosenDevices.set({ outputId: used });
  return known.routes.length > 0 ? known.routes : [SPEAKER, EARPIECE];
}

function optionsOf(devices: MediaDeviceInfo[], wanted: 'input' | 'output', labels: DeviceLabels): AudioDeviceOption[] {
  let count = 0;
  return devices
    .filter(({ kind, deviceId }) => kind === `audio${wanted}` && deviceId !== '' && deviceId !== 'default')
    .map(({ deviceId, label }, index) => ({
      id: deviceId,
      label: label || `${labels[wanted]}${labels.numbersByPosition ? index + 1 : ++count}`,
    }));
}
