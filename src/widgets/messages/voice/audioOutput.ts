import { browserStorage } from '../../../core/native/storage';

/** Written by the audio settings. */
const AUDIO_OUTPUT_KEY = 'qel_audio_output';

/** Lets the element sound from the given device, or from the one chosen in the settings. */
export function applySavedAudioOutput(element: HTMLMediaElement, outputId?: string): void {
  const chosen = outputId ?? browserStorage.getItem(AUDIO_OUTPUT_KEY) ?? '';
  const device = chosen === 'default' ? '' : chosen;
  // Not every browser can. A device that was unplugged is refused, and the sound stays where it is.
  if (element.sinkId !== undefined && element.sinkId !== device) element.setSinkId(device).catch(() => undefined);
}
