/*
 * Keeps the microphone sensitivity as text in storage and brings whatever is read back to a whole
 * number from 10 to 95. The same bounds scale the thresholds of the voice detection.
 */
import { browserStorage } from '../../../core/native/storage';
import type { TextStorage } from '../../../core/platform';
import { clamp } from '../../../core/tools/clamp';
import { storedValue } from '../../../core/tools/storedValue';

export const VAD_SENSITIVITY = { min: 10, max: 95, usual: 55 } as const;

export function clampSensitivity(value: number, otherwise: number = VAD_SENSITIVITY.usual): number {
  // NaN would pass through the rounding, so it is caught first. Infinity gets the fallback too,
  // not the nearest bound.
  if (!Number.isFinite(value)) return otherwise;
  return clamp(Math.round(value), VAD_SENSITIVITY.min, VAD_SENSITIVITY.max);
}

export function storedSensitivity(storage: TextStorage = browserStorage) {
  return storedValue<number>({
    storage,
    key: 'qel_voice_bot_vad_sens',
    form: { read: (text) => clampSensitivity(Number(text)), write: String },
    otherwise: VAD_SENSITIVITY.usual,
  });
}
