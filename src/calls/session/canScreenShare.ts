/*
 * Tells whether the native shell or the browser itself can share the screen.
 */
import { isNativeScreenShareSupported } from '../../core/native/screenShare';

export function canScreenShare(): boolean {
  const devices: Partial<MediaDevices> | undefined = navigator.mediaDevices;
  return isNativeScreenShareSupported() || Boolean(devices?.getDisplayMedia);
}
