/*
 * Checks the lists of microphones and outputs under a faked `navigator`, with and without the
 * Android shell. The module under test is imported inside the tests, after the globals are
 * stubbed, and the module cache is cleared before each one. Each test must set its own answer for
 * `enumerateDevices`, since the mock is shared.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { DeviceListPlace } from './audioDevices';

/**
 * Mixes in what must not come through as a device: the "default" entry, an empty id and a camera.
 */
const plugged = [
  { kind: 'audioinput', deviceId: 'default', label: 'Default' },
  { kind: 'audioinput', deviceId: 'a', label: 'Гарнитура' },
  { kind: 'audioinput', deviceId: 'b', label: '' },
  { kind: 'audioinput', deviceId: '', label: '' },
  { kind: 'videoinput', deviceId: 'c', label: '' },
  { kind: 'audiooutput', deviceId: 'd', label: '' },
  { kind: 'audiooutput', deviceId: 'e', label: '' },
];
const enumerateDevices = vi.fn();

beforeEach(() => {
  // Without this a later import would return the module already evaluated under another test's
  // globals.
  vi.resetModules();
  vi.stubGlobal('navigator', { mediaDevices: { enumerateDevices } });
});
afterEach(() => {
  vi.unstubAllGlobals();
});

/**
 * Reduces the options to strings. Outputs keep their ids, which tells routes from devices.
 */
async function load(place: DeviceListPlace = 'settings') {
  const { getAudioDevices } = await import('./audioDevices');
  const { inputs, outputs } = await getAudioDevices(place);
  return { inputs: inputs.map(({ label }) => label), outputs: outputs.map(({ id, label }) => `${id}: ${label}`) };
}

it('names the devices of a computer, and numbers those that tell no name', async () => {
  enumerateDevices.mockResolvedValue(plugged);
  // Device "b" is number 1 although it comes second, because the headset has a name and isn't
  // counted.
  expect(await load()).toEqual({
    inputs: ['Микрофон по умолчанию', 'Гарнитура', 'Микрофон #1'],
    outputs: ['default: По умолчанию в системе', 'd: Динамики / Наушники #1', 'e: Динамики / Наушники #2'],
  });
  expect(await load('call')).toEqual({
    inputs: ['Микрофон по умолчанию', 'Гарнитура', 'Микрофон 1'],
    outputs: ['default: Устройство вывода по умолчанию', 'd: Динамик / Наушники 1', 'e: Динамик / Наушники 2'],
  });
  // Here the number is the position among the listed devices, so the same "b" becomes number 2.
  expect((await load('wideCall')).inputs).toEqual(['По умолчанию в системе', 'Гарнитура', 'Микрофон #2']);
});

// In the last row the only device has an empty id and is dropped. Just the default remains, which
// proves nothing about "a", so the answer is false.
it.each([
  ['a', plugged, false],
  ['left at home', plugged, true],
  ['a', [{ kind: 'audioinput', deviceId: '', label: '' }], false],
])('takes a device for unplugged only when the browser names others: %s, case %#', async (id, devices, expected) => {
  enumerateDevices.mockResolvedValue(devices);
  const { getAudioDevices, isUnplugged } = await import('./audioDevices');
  expect(isUnplugged(id, (await getAudioDevices('wideCall')).inputs)).toBe(expected);
});

it('offers the defaults where the platform tells nothing', async () => {
  enumerateDevices.mockRejectedValue(new Error('Forbidden'));
  expect(await load()).toEqual({
    inputs: ['Микрофон по умолчанию'],
    outputs: ['default: По умолчанию в системе'],
  });
});

// An empty list of routes gives way to the built-in pair of speaker and earpiece.
it.each([
  [[{ id: 'bluetooth', label: 'Наушники' }], ['bluetooth: Наушники']],
  [[], ['speaker: Динамик (громкая связь)', 'earpiece: Разговорный динамик (ухо)']],
])('takes the routes of the Android shell instead of its devices: %j', async (routes, expected) => {
  enumerateDevices.mockResolvedValue(plugged);
  const getAudioRoutes = async () => ({ routes, active: 'speaker' });
  // Has to precede `load`, whose import then finds the shell in place.
  vi.stubGlobal('qelShell', { platform: 'android', plugins: { QelCall: { getAudioRoutes } } });
  expect((await load()).outputs).toEqual(expected);
});
