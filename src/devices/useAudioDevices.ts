import { useEffect, useState } from 'react';
import { type DeviceListPlace, expectedAudioDevices, getAudioDevices, onAudioDevicesChange } from './audioDevices';

/**
 * Follows what is plugged in. Names come with the permission to use a microphone, and the Android shell doesn't tell of
 * new headphones: with each other occasion the devices are asked for again.
 */
export function useAudioDevices(place: DeviceListPlace, occasion: unknown) {
  const [devices, setDevices] = useState(() => expectedAudioDevices(place));
  // biome-ignore lint/correctness/useExhaustiveDependencies: it changes what the platform tells
  useEffect(() => {
    let isShown = true;
    const load = () => void getAudioDevices(place).then((loaded) => isShown && setDevices(loaded));
    load();
    const stopWatching = onAudioDevicesChange(load);
    return () => {
      isShown = false;
      stopWatching();
    };
  }, [place, occasion]);
  return devices;
}
