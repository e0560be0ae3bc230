/*
 * Asks what to do with unsaved profile changes before closing: save and leave, leave without
 * saving, or go on editing. It only reports the choice through callbacks; the saving flag comes
 * from the caller too.
 */
import { useId, useRef } from 'react';
import { Button } from '../../widgets/kit/Button';
import { Overlay } from '../../widgets/panels/Overlay';
import { Panel } from '../../widgets/panels/Panel';
import css from './ProfileDialog.module.css';

interface UnsavedPromptProps {
  saving: boolean;
  onSave: () => void;
  onDiscard: () => void;
  onCancel: () => void;
}

export function UnsavedPrompt({ saving, onSave, onDiscard, onCancel }: UnsavedPromptProps) {
  // Links the heading to the panel as its accessible name, without clashing with other ids on the
  // page.
  const titleId = useId();
  const saveButton = useRef<HTMLButtonElement>(null);

  // Dismissing the overlay does the same as the last button, so it does not discard the changes.
  return (
    <Overlay layer="dialog" first={saveButton} onClose={onCancel}>
      <Panel aria-labelledby={titleId} className={css.prompt}>
        <h2 id={titleId}>Есть несохранённые изменения оформления</h2>
        <p>Сохранить изменения перед закрытием профиля?</p>
        <Button ref={saveButton} look="primary" busy={saving} onClick={onSave}>
          {saving ? 'Сохранение...' : 'Сохранить и выйти'}
        </Button>
        <Button look="danger" onClick={onDiscard}>
          Выйти без сохранения
        </Button>
        <Button onClick={onCancel}>Продолжить редактирование</Button>
      </Panel>
    </Overlay>
  );
}
