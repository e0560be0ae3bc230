import { audioPreferences, useAudioPreference } from '../audioPreferences';
import { VolumeSlider } from './VolumeSlider';

interface PersonVolumeProps {
  userId: string;
  name: string;
  /** Stands before the value in the tooltip. */
  title: string;
}

/** How loud a person is played on this device. The value is kept for later calls. */
export function PersonVolume({ userId, name, title }: PersonVolumeProps) {
  const volumes = useAudioPreference('peerVolumes');
  return (
    <VolumeSlider
      label={`Громкость ${name}`}
      title={title}
      value={volumes[userId] ?? 100}
      onChange={(volume) => audioPreferences.set({ peerVolumes: { ...volumes, [userId]: volume } })}
    />
  );
}
