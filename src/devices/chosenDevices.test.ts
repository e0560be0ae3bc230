/*
 * Checks how saved choices are read from storage, older keys included, and how two sets of
 * preferences over one storage behave.
 */
import { expect, it } from 'vitest';
import { createMemoryStorage } from '../core/native/testing/memoryStorage';
import { type ChosenDevices, createChosenDevices } from './chosenDevices';

const usual: ChosenDevices = { inputId: 'default', outputId: 'default', callCamera: 'user' };

// In the second row both input keys are filled and `qel_audio_input` wins. In the last, an empty
// id and an unknown camera fall back to the usual values.
it.each<[Record<string, string>, Partial<ChosenDevices>]>([
  [{}, {}],
  [{ qel_audio_input: 'headset', qel_m_input_id: 'old' }, { inputId: 'headset' }],
  [
    { qel_m_input_id: 'headset', qel_m_output_id: 'kitchen' },
    { inputId: 'headset', outputId: 'kitchen' },
  ],
  [{ qel_call_default_camera: 'environment' }, { callCamera: 'environment' }],
  [{ qel_audio_output: '', qel_call_default_camera: 'front' }, {}],
])('reads %j', (texts, expected) => {
  expect(createChosenDevices(createMemoryStorage(texts)).getState()).toEqual({ ...usual, ...expected });
});

it('a choice made in another page is there for the next note, and leaves the call of this page alone', () => {
  const storage = createMemoryStorage();
  const devices = createChosenDevices(storage);
  createChosenDevices(storage).set({ inputId: 'headset' });
  // `load` sees what the other page saved, while `getState` keeps its earlier value.
  expect([devices.load('inputId'), devices.getState().inputId]).toEqual(['headset', 'default']);
});
