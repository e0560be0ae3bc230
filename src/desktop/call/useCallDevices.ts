import { useEffect, useState } from 'react';
import { useVoice } from '../../calls/session/useVoice';
import { voice } from '../../calls/session/voice';
import { isNative } from '../../core/native/shell';
import { isUnplugged, revealDeviceNames } from '../../devices/audioDevices';
import { chooseOutput } from '../../devices/audioOutput';
import { chosenDevices } from '../../devices/chosenDevices';
import { useAudioDevices } from '../../devices/useAudioDevices';

/** The devices of the call view. A chosen one that was unplugged gives way to the system's default. */
export function useCallDevices(isTesting: boolean) {
  const joined = useVoice((state) => state.joined);
  const [timesAsked, setTimesAsked] = useState(0);
  const devices = useAudioDevices('wideCall', `${joined} ${isTesting} ${timesAsked}`);

  useEffect(() => {
    const { inputId, outputId } = chosenDevices.getState();
    // A running call replaces its microphone itself, and says so.
    const isInCall = voice.store.getState().roomId !== null;
    if (!isInCall && isUnplugged(inputId, devices.inputs)) voice.chooseInput('default');
    // The Android shell has routes instead of a default output.
    if (!isNative && isUnplugged(outputId, devices.outputs)) chooseOutput('default');
  }, [devices]);

  const askForNames = async () => {
    await revealDeviceNames();
    setTimesAsked((times) => times + 1);
  };
  return { devices, askForNames };
}
