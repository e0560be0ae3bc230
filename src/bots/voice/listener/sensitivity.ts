import { browserStorage } from '../../../core/native/storage';
import type { TextStorage } from '../../../core/platform';

export const VAD_SENS_STORAGE_KEY = 'qel_voice_bot_vad_sens';
export const VAD_SENSITIVITY = { min: 10, max: 95, usual: 55 } as const;

export function clampSensitivity(value: number, otherwise: number = VAD_SENSITIVITY.usual): number {
  if (!Number.isFinite(value)) return otherwise;
  return Math.min(VAD_SENSITIVITY.max, Math.max(VAD_SENSITIVITY.min, Math.round(value)));
}

export function getSavedVadSensitivity(storage: Pick<TextStorage, 'getItem'> = browserStorage): number {
  // `Number(null)` is 0, which would make the bot nearly deaf for everybody who never chose.
  return clampSensitivity(Number(storage.getItem(VAD_SENS_STORAGE_KEY) ?? Number.NaN));
}
