/*
 * Draws a delete button that may need two presses. It keeps no state of its own: the parent counts
 * the presses and passes `armedLabel` after the first one, which swaps the icon for a question and
 * changes the accessible name and the tooltip.
 */
import type { LucideIcon } from 'lucide-react';
import { classes } from '../../widgets/kit/classes';
import { Icon } from '../../widgets/kit/Icon';
import { Spinner } from '../../widgets/kit/Spinner';
import css from './DeleteButton.module.css';

interface DeleteButtonProps {
  icon: LucideIcon;
  label: string;
  /** Given while it waits for the second press. */
  armedLabel?: string;
  busy: boolean;
  className?: string;
  onClick: () => void;
}

export function DeleteButton({ icon, label, armedLabel, busy, className, onClick }: DeleteButtonProps) {
  // An empty `armedLabel` counts as not armed here.
  const sign = armedLabel ? 'Удалить?' : <Icon of={icon} size={16} />;
  return (
    <button
      type="button"
      className={classes(css.button, className)}
      data-armed={armedLabel ? true : undefined}
      aria-label={armedLabel ?? label}
      title={armedLabel ? 'Нажмите ещё раз для удаления' : label}
      disabled={busy}
      onClick={onClick}
    >
      {busy ? <Spinner size={16} tone="text" /> : sign}
    </button>
  );
}
