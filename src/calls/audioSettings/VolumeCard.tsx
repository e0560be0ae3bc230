/*
 * Puts heading, slider and test tone together; heading and slider read one hook, so their numbers
 * agree.
 */
import { Card } from '../../widgets/kit/Card';
import { OutputVolumeSlider, TestToneButton, useOutputVolume } from './OutputControls';

export function VolumeCard() {
  const volume = useOutputVolume();
  return (
    <Card>
      <h3>Громкость: {volume}%</h3>
      <OutputVolumeSlider />
      <TestToneButton data-qel-standalone-sound-test="true" />
    </Card>
  );
}
