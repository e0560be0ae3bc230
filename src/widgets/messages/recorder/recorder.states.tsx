/*
 * Shows the recorder modal in the gallery for both note modes. A button opens it, and a note that
 * is sent only leaves a line with its type, size and length on the page.
 */
import { useState } from 'react';
import { showStates } from '../../gallery/states';
import { Button } from '../../kit/Button';
import { CircleRecorderModal } from './CircleRecorderModal';
import type { NoteMode } from './recordedNote';

function Recorder({ mode }: { mode: NoteMode }) {
  const [isOpen, setOpen] = useState(false);
  const [sent, setSent] = useState('');
  const close = () => setOpen(false);
  return (
    <>
      <Button onClick={() => setOpen(true)}>Записать</Button>
      <p>{sent}</p>
      {isOpen && (
        <CircleRecorderModal
          mode={mode}
          onClose={close}
          onSend={({ size, type }, duration) => {
            // The modal is mounted only while isOpen holds, so this takes it off the page.
            close();
            setSent(`${type}, ${size} байт, ${duration.toFixed(2)} с`);
          }}
        />
      )}
    </>
  );
}

export default showStates('Запись голоса и кружочков', {
  Голос: () => <Recorder mode="voice" />,
  Кружочек: () => <Recorder mode="video_note" />,
});
