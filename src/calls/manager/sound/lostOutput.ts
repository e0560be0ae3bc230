import { isNative } from '../../../core/native/shell';
import { getAudioDevices, isUnplugged, onAudioDevicesChange } from '../../../devices/audioDevices';
import { chooseOutput } from '../../../devices/audioOutput';
import { chosenDevices } from '../../../devices/chosenDevices';

/**
 * Browsers go on playing into headphones that were unplugged, and nobody is heard. The sound moves to the default output
 * then, whichever screen is shown. The returned function stops watching.
 */
export function replaceLostOutput(): () => void {
  return onAudioDevicesChange(async () => {
    const { outputs } = await getAudioDevices('call');
    // The Android shell has routes instead of a default output.
    if (!isNative && isUnplugged(chosenDevices.getState().outputId, outputs)) chooseOutput('default');
  });
}
