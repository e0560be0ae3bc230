/** A short vibration under the finger, where the device can. */
export function haptic(ms = 12): void {
  try {
    navigator.vibrate?.(ms);
  } catch {
    // Best effort.
  }
}
