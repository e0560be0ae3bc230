import { classes } from '../../widgets/kit/classes';
import { useMicrophoneTest } from '../microphoneTest/useMicrophoneTest';
import css from './AudioSettings.module.css';
import { CameraCard } from './CameraCard';
import { DeviceFields } from './DeviceFields';
import { MicrophoneTestCard } from './MicrophoneTestCard';
import { NoiseCard } from './NoiseCard';
import { VolumeCard } from './VolumeCard';

interface AudioSettingsProps {
  /** One column, for phones. */
  compact?: boolean;
}

/** What calls, notes and players use on this device. While it is shown, people can hear themselves. */
export function AudioSettingsAndMicTest({ compact }: AudioSettingsProps) {
  const test = useMicrophoneTest('settings');
  return (
    <div className={classes(css.panel, !compact && css.roomy)}>
      <MicrophoneTestCard {...test} />
      <DeviceFields isTesting={test.isOn} />
      <NoiseCard />
      <VolumeCard />
      <CameraCard />
    </div>
  );
}
