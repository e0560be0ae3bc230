import { type LucideIcon, X } from 'lucide-react';
import { type ReactNode, useId } from 'react';
import { classes } from '../kit/classes';
import { Icon } from '../kit/Icon';
import { IconButton } from '../kit/IconButton';
import { useBackHandler } from '../overlays/useBackHandler';
import { useEscapeHandler } from '../overlays/useEscapeHandler';
import css from './Dialog.module.css';
import { Overlay } from './Overlay';
import { Panel } from './Panel';

interface DialogProps {
  open: boolean;
  onClose: () => void;
  title: string;
  icon?: LucideIcon;
  /** Read aloud instead of the title. */
  label?: string;
  /** Stays in place under the scrolling body. */
  foot?: ReactNode;
  /** Something runs: a stray tap beside the window doesn't close it. */
  busy?: boolean;
  /** Something runs that can't be cancelled: nothing closes the window. */
  locked?: boolean;
  className?: string;
  children: ReactNode;
}

/** A window in the middle of the screen, with a title and a close button. Other attributes go to the window. */
export function Dialog({ open, ...dialog }: DialogProps) {
  return open ? <OpenDialog {...dialog} /> : null;
}

function OpenDialog({
  onClose,
  title,
  icon,
  label,
  foot,
  busy,
  locked,
  className,
  children,
  ...attributes
}: Omit<DialogProps, 'open'>) {
  const titleId = useId();
  const closeByKey = () => (locked ? undefined : onClose());
  useEscapeHandler(true, closeByKey);
  useBackHandler(true, closeByKey);

  return (
    <Overlay layer="sheet" className={css.ground} onDismiss={busy || locked ? undefined : onClose}>
      <Panel
        {...attributes}
        aria-labelledby={label ? undefined : titleId}
        aria-label={label}
        className={classes(css.dialog, className)}
      >
        <header className={css.head}>
          {icon && <Icon of={icon} className={css.icon} />}
          <h2 id={titleId}>{title}</h2>
          <IconButton icon={X} label="Закрыть" disabled={locked} onClick={onClose} />
        </header>
        <div className={css.body}>{children}</div>
        {foot && <footer className={css.foot}>{foot}</footer>}
      </Panel>
    </Overlay>
  );
}
