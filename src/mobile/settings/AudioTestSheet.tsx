/*
 * Shows the audio settings and the microphone test in their compact form, inside a sheet that is
 * mounted already open.
 */
import { AudioSettingsAndMicTest } from '../../calls/audioSettings/AudioSettingsAndMicTest';
import { Sheet } from '../../widgets/panels/Sheet';

/** Closing it ends a running test. */
export function AudioTestSheet({ onClose }: { onClose: () => void }) {
  return (
    <Sheet open onClose={onClose} title="Звук и тест микрофона" data-qel-audio-test-sheet="true">
      <AudioSettingsAndMicTest compact />
    </Sheet>
  );
}
