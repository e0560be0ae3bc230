import { useEffect, useState } from 'react';
import { expectedAudioDevices, loadAudioDevices, onAudioDevicesChange } from './audioDevices';

/**
 * Follows what is plugged in. Names come with the permission to use a microphone, and the Android shell doesn't tell of
 * new headphones: with each other occasion the devices are asked for again.
 */
export function useAudioDevices(occasion: unknown) {
  const [devices, setDevices] = useState(expectedAudioDevices);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it changes what the platform tells
  useEffect(() => {
    let isShown = true;
    const load = () => void loadAudioDevices().then((loaded) => isShown && setDevices(loaded));
    load();
    const stopWatching = onAudioDevicesChange(load);
    return () => {
      isShown = false;
      stopWatching();
    };
  }, [occasion]);
  return devices;
}
