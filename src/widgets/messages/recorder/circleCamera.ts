import { browserStorage } from '../../../core/native/storage';

/** The front or the rear camera. */
export type Facing = 'user' | 'environment';

export const CIRCLE_CAMERA_KEY = 'qel_circle_default_camera';

export function getDefaultCircleCamera(): Facing {
  return browserStorage.getItem(CIRCLE_CAMERA_KEY) === 'environment' ? 'environment' : 'user';
}

export function setDefaultCircleCamera(facing: Facing): void {
  try {
    browserStorage.setItem(CIRCLE_CAMERA_KEY, facing);
  } catch {
    // The front camera is no loss.
  }
}

export function otherFacing(facing: Facing): Facing {
  return facing === 'user' ? 'environment' : 'user';
}
