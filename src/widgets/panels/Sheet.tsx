import { type LucideIcon, X } from 'lucide-react';
import { type ReactNode, useId } from 'react';
import { classes } from '../kit/classes';
import { Icon } from '../kit/Icon';
import { IconButton } from '../kit/IconButton';
import { Overlay } from './Overlay';
import { Panel } from './Panel';
import css from './Sheet.module.css';

interface SheetProps {
  open: boolean;
  onClose: () => void;
  title?: string;
  /** Not shown on phones. */
  icon?: LucideIcon;
  /** Read aloud instead of the title. */
  label?: string;
  /** Stays in place under the scrolling body: the main buttons. */
  foot?: ReactNode;
  /** Something runs: a stray tap beside the sheet doesn't close it. */
  busy?: boolean;
  /** Something runs that can't be cancelled: nothing closes the sheet. */
  locked?: boolean;
  className?: string;
  children: ReactNode;
}

/**
 * A panel with a title and a close button. It rises from the bottom of a phone, and stands in the middle of a larger
 * screen. Other attributes go to the panel.
 */
export function Sheet({ open, ...sheet }: SheetProps) {
  return open ? <OpenSheet {...sheet} /> : null;
}

function OpenSheet({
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
}: Omit<SheetProps, 'open'>) {
  const titleId = useId();

  return (
    <Overlay layer="sheet" className={css.ground} onClose={(by) => locked || (busy && by === 'tap') || onClose()}>
      <Panel
        {...attributes}
        aria-labelledby={title && !label ? titleId : undefined}
        aria-label={label}
        className={classes(css.sheet, className)}
      >
        <button type="button" className={css.grip} aria-label="Закрыть" disabled={locked} onClick={onClose} />
        <header className={css.head}>
          {icon && <Icon of={icon} className={css.icon} />}
          {title && <h2 id={titleId}>{title}</h2>}
          <IconButton icon={X} label="Закрыть" className={css.close} disabled={locked} onClick={onClose} />
        </header>
        <div className={css.body}>{children}</div>
        {foot && <footer className={css.foot}>{foot}</footer>}
      </Panel>
    </Overlay>
  );
}
