/*
 * Shows the audio settings in the gallery, once compact in a sheet, as on a phone, and once roomy
 * on the page. The sheet begins closed and keeps its own open state, so it can be opened and
 * closed by hand.
 */
import { useState } from 'react';
import { showStates } from '../../widgets/gallery/states';
import { Button } from '../../widgets/kit/Button';
import { Sheet } from '../../widgets/panels/Sheet';
import { AudioSettingsAndMicTest } from './AudioSettingsAndMicTest';

function InSheet() {
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <Button onClick={() => setOpen(true)}>Открыть</Button>
      <Sheet open={isOpen} onClose={() => setOpen(false)} title="Звук и тест микрофона">
        <AudioSettingsAndMicTest compact />
      </Sheet>
    </>
  );
}

export default showStates('Звук и микрофон', {
  'На телефоне': InSheet,
  'На компьютере': () => <AudioSettingsAndMicTest />,
});
