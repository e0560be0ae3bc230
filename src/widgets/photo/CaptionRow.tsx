/*
 * Draws the caption field and the send button. The text belongs to the parent: typing goes out
 * through `onChange` and comes back as `caption`, which also decides the font.
 */
import type { KeyboardEvent } from 'react';
import { fontFor } from '../format/fold';
import { PrimaryBtn } from '../kit/PrimaryBtn';
import css from './CaptionRow.module.css';

interface CaptionRowProps {
  caption: string;
  onChange: (caption: string) => void;
  isBusy: boolean;
  canSend: boolean;
  onSend: () => void;
}

export function CaptionRow({ caption, onChange, isBusy, canSend, onSend }: CaptionRowProps) {
  const sendOnEnter = (event: KeyboardEvent) => {
    // Shift+Enter stays a line break, and an Enter that only confirms a word in an input method
    // must not send the half-written caption.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
    // Otherwise the textarea would add a line break as well.
    event.preventDefault();
    onSend();
  };

  return (
    <div className={css.row}>
      <textarea
        rows={1}
        dir="auto"
        style={{ fontFamily: fontFor(caption) }}
        value={caption}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={sendOnEnter}
        placeholder="Добавить подпись..."
        aria-label="Подпись"
        data-qel-photo-editor-caption="true"
      />
      <PrimaryBtn busy={isBusy} disabled={!canSend} onClick={onSend} data-qel-photo-editor-send="true">
        {isBusy ? 'Сохранение...' : 'Отправить'}
      </PrimaryBtn>
    </div>
  );
}
