/*
 * Lays out the crop window: a sheet with a cancel and a confirm button around whatever preview the
 * caller passes in. A broken picture replaces the preview with an error line, while an `error`
 * from a failed action appears below it and leaves it in place. The caller owns all state and
 * closes the dialog.
 */
import { Check, type LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '../../widgets/kit/Button';
import { ErrorLine } from '../../widgets/kit/ErrorLine';
import { Sheet } from '../../widgets/panels/Sheet';
import { useDiscardQuestion } from '../../widgets/panels/useDiscardQuestion';
import css from './crop.module.css';

interface CropDialogProps {
  title: string;
  icon?: LucideIcon;
  confirmLabel: string;
  /** The browser can't decode the picture. */
  isBroken: boolean;
  /**
   * False while the picture loads or is being processed, which keeps the confirm button disabled.
   */
  isReady: boolean;
  /** Somebody has chosen a part of the picture. */
  hasChoice?: boolean;
  error?: string;
  onCancel: () => void;
  onConfirm: () => void;
  children: ReactNode;
}

/** The window and the buttons that still and animated pictures share. */
export function CropDialog(props: CropDialogProps) {
  const {
    title,
    icon,
    confirmLabel,
    isBroken,
    isReady,
    hasChoice = false,
    error,
    onCancel,
    onConfirm,
    children,
  } = props;
  const { leaveBy, question } = useDiscardQuestion(hasChoice);
  // The button and the sheet's own closing both go through here, so neither can skip the question
  // about a chosen part.
  const cancel = () => leaveBy(onCancel);
  const buttons = (
    <>
      <Button onClick={cancel}>Отмена</Button>
      <Button look="primary" icon={Check} disabled={isBroken || !isReady} onClick={onConfirm}>
        {confirmLabel}
      </Button>
    </>
  );

  return (
    <Sheet open title={title} icon={icon} foot={buttons} className={css.dialog} onClose={cancel}>
      <div className={css.body}>
        {isBroken ? <ErrorLine>Этот файл не открывается как картинка. Выберите другой</ErrorLine> : children}
        {error && <ErrorLine>{error}</ErrorLine>}
      </div>
      {question}
    </Sheet>
  );
}
