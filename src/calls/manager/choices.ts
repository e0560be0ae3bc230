/*
 * Keeps the call choices of this device in browser storage: voice quality, noise suppression level
 * and default camera. Getters check what they read and fall back to a default, so callers get a
 * usable value even from missing or damaged text. Setters share one helper that swallows a failed
 * write.
 */
import { browserStorage } from '../../core/native/storage';
import { isVoiceQuality, type VoiceQuality } from './quality';

export type CameraFacing = 'user' | 'environment';

export const CALL_CAMERA_KEY = 'qel_call_default_camera';
const QUALITY_KEY = 'qel_voice_quality';
const LEVEL_KEY = 'qel_ns_level';
/** Where phones used to keep it. */
const OLD_LEVEL_KEY = 'qel_m_ns_level';
const USUAL_LEVEL = 75;

export function getSavedVoiceQuality(): VoiceQuality {
  const saved = browserStorage.getItem(QUALITY_KEY);
  return isVoiceQuality(saved) ? saved : 'studio';
}

export function saveVoiceQuality(quality: VoiceQuality): void {
  save(QUALITY_KEY, quality);
}

export function getSavedNoiseSuppressionLevel(): number {
  // The older key is read only when the newer one is null; saving writes just the newer, which
  // from then on wins.
  const saved = browserStorage.getItem(LEVEL_KEY) ?? browserStorage.getItem(OLD_LEVEL_KEY);
  // The default must go in before the conversion, because Number(null) is 0 and a missing choice
  // would turn suppression down to nothing.
  return readLevel(saved ?? USUAL_LEVEL, USUAL_LEVEL);
}

export function saveNoiseSuppressionLevel(level: number): void {
  save(LEVEL_KEY, String(level));
}

/** A whole number from 0 to 100, whatever comes. */
export function readLevel(value: unknown, otherwise: number): number {
  // NaN and the infinities give the fallback, while finite numbers are rounded, then clamped.
  const level = Number(value);
  return Number.isFinite(level) ? Math.min(100, Math.max(0, Math.round(level))) : otherwise;
}

export function getDefaultCallCamera(): CameraFacing {
  return browserStorage.getItem(CALL_CAMERA_KEY) === 'environment' ? 'environment' : 'user';
}

export function setDefaultCallCamera(facing: CameraFacing): void {
  save(CALL_CAMERA_KEY, facing);
}

function save(name: string, text: string): void {
  try {
    browserStorage.setItem(name, text);
  } catch {
    // Then it holds until the page closes.
  }
}
