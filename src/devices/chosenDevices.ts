import { useSyncExternalStore } from 'react';
import { isNative } from '../core/native/shell';
import { browserStorage } from '../core/native/storage';
import type { TextStorage } from '../core/platform';
import { createPreferences, type Preferences, storedUnderKeys } from '../core/tools/preferences';
import { oneOf, plainText, storedValue } from '../core/tools/storedValue';
import type { CameraFacing } from './cameras';

/** What a person has chosen on this device, for calls, notes and players. */
export interface ChosenDevices {
  /** A device's id, or "default". */
  inputId: string;
  /** A device's id or "default"; in the Android shell, the id of a route. */
  outputId: string;
  /** The camera that a call opens first. */
  callCamera: CameraFacing;
}

const facing = oneOf<CameraFacing>(['user', 'environment']);

export function createChosenDevices(storage: TextStorage): Preferences<ChosenDevices> {
  return createPreferences({
    inputId: storedUnderKeys({
      storage,
      forms: { qel_audio_input: plainText, qel_m_input_id: plainText },
      otherwise: 'default',
    }),
    outputId: storedUnderKeys({
      storage,
      forms: { qel_audio_output: plainText, qel_m_output_id: plainText },
      otherwise: isNative ? 'speaker' : 'default',
    }),
    callCamera: storedValue({ storage, key: 'qel_call_default_camera', form: facing, otherwise: 'user' }),
  });
}

/**
 * Calls follow its state, so that nothing but a choice in their own page changes their devices. Notes and players load
 * anew what they need: for them the latest choice counts, in whichever page it was made.
 */
export const chosenDevices = createChosenDevices(browserStorage);

export function useChosenDevice<Name extends keyof ChosenDevices>(name: Name): ChosenDevices[Name] {
  return useSyncExternalStore(chosenDevices.subscribe, () => chosenDevices.getState()[name]);
}

export const CIRCLE_CAMERA_KEY = 'qel_circle_default_camera';

/** For round video notes. */
const circleCamera = storedValue<CameraFacing>({
  storage: browserStorage,
  key: CIRCLE_CAMERA_KEY,
  form: facing,
  otherwise: 'user',
});

export const getDefaultCircleCamera = (): CameraFacing => circleCamera.load();
export const setDefaultCircleCamera = (chosen: CameraFacing) => void circleCamera.save(chosen);
