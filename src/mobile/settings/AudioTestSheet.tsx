import { AudioSettingsAndMicTest } from '../../calls/audioSettings/AudioSettingsAndMicTest';
import { Sheet } from '../../widgets/kit/Sheet';
import { useFrame } from '../frame';

/** Closing it ends a running test. */
export function AudioTestSheet({ onClose }: { onClose: () => void }) {
  const { toast } = useFrame();
  return (
    <Sheet open onClose={onClose} title="Звук и тест микрофона" data-qel-audio-test-sheet="true">
      <AudioSettingsAndMicTest compact onToast={toast} />
    </Sheet>
  );
}
