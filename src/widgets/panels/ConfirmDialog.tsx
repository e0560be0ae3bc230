import { TriangleAlert } from 'lucide-react';
import { type ReactNode, useId, useRef } from 'react';
import { Button } from '../kit/Button';
import { Icon } from '../kit/Icon';
import css from './ConfirmDialog.module.css';
import { Overlay } from './Overlay';
import { Panel } from './Panel';

interface ConfirmDialogProps {
  open: boolean;
  title: string;
  description?: ReactNode;
  confirmLabel?: string;
  cancelLabel?: string;
  /** Something will be lost: red, and a stray Enter cancels. */
  danger?: boolean;
  /** The confirmed action runs: nothing can be pressed until the caller closes the dialog. */
  busy?: boolean;
  onConfirm: () => void;
  onCancel: () => void;
}

/** Asks before what cannot be undone. It never closes itself: the caller clears `open`. */
export function ConfirmDialog({ open, ...question }: ConfirmDialogProps) {
  return open ? <Question {...question} /> : null;
}

function Question({
  title,
  description,
  confirmLabel = 'Подтвердить',
  cancelLabel = 'Отмена',
  danger = false,
  busy = false,
  onConfirm,
  onCancel,
}: Omit<ConfirmDialogProps, 'open'>) {
  const cancelButton = useRef<HTMLButtonElement>(null);
  const id = useId();
  // A busy dialog swallows the press, or it would close what lies beneath.
  const dismiss = () => {
    if (!busy) onCancel();
  };

  return (
    <Overlay layer="dialog" first={danger ? cancelButton : undefined} onClose={dismiss}>
      <Panel
        aria-labelledby={`${id}-title`}
        aria-describedby={description ? `${id}-text` : undefined}
        aria-busy={busy}
        data-qel-confirm-dialog="true"
        className={css.dialog}
      >
        {danger && (
          <span className={css.warning}>
            <Icon of={TriangleAlert} />
          </span>
        )}
        <h2 id={`${id}-title`}>{title}</h2>
        {description && <p id={`${id}-text`}>{description}</p>}
        <div className={css.buttons}>
          <Button ref={cancelButton} disabled={busy} onClick={onCancel} data-qel-confirm-cancel="true">
            {cancelLabel}
          </Button>
          <Button
            look="primary"
            className={danger ? css.danger : undefined}
            busy={busy}
            onClick={onConfirm}
            data-qel-confirm-accept="true"
          >
            {confirmLabel}
          </Button>
        </div>
      </Panel>
    </Overlay>
  );
}
