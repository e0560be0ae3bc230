/*
 * Renders a question with a cancel and a confirm button, and leaves both the decision and the work
 * to its caller.
 */
import type { ReactNode } from 'react';
import { Button } from '../widgets/kit/Button';
import css from './Question.module.css';

interface QuestionProps {
  children: ReactNode;
  confirmLabel: string;
  /**
   * Set while the confirmed work runs: it disables cancelling and is passed on to the confirm
   * button.
   */
  busy?: boolean;
  onCancel: () => void;
  onConfirm: () => void;
}

/** Asks in a sheet before something is lost. */
export function Question({ children, confirmLabel, busy, onCancel, onConfirm }: QuestionProps) {
  return (
    <div className={css.question}>
      <p>{children}</p>
      <Button disabled={busy} onClick={onCancel}>
        Отмена
      </Button>
      <Button look="danger" busy={busy} onClick={onConfirm}>
        {confirmLabel}
      </Button>
    </div>
  );
}
