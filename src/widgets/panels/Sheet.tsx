import { type ReactNode, useId } from 'react';
import { classes } from '../kit/classes';
import { useBackHandler } from '../overlays/useBackHandler';
import { useEscapeHandler } from '../overlays/useEscapeHandler';
import { Overlay } from './Overlay';
import { Panel } from './Panel';
import css from './Sheet.module.css';

interface SheetProps {
  open: boolean;
  onClose: () => void;
  title?: string;
  /** Read aloud for a sheet without a title. */
  label?: string;
  /** Stays in place under the scrolling body: the main button of a long sheet. */
  foot?: ReactNode;
  className?: string;
  children: ReactNode;
}

/** A panel that rises from the bottom of the compact layout. Other attributes go to the panel. */
export function Sheet({ open, ...sheet }: SheetProps) {
  return open ? <OpenSheet {...sheet} /> : null;
}

function OpenSheet({ onClose, title, label, foot, className, children, ...attributes }: Omit<SheetProps, 'open'>) {
  const titleId = useId();
  useEscapeHandler(true, onClose);
  useBackHandler(true, onClose);

  return (
    <Overlay layer="sheet" onDismiss={onClose}>
      <Panel
        {...attributes}
        aria-labelledby={title ? titleId : undefined}
        aria-label={title ? undefined : label}
        className={classes(css.sheet, className)}
      >
        <button type="button" className={css.grip} aria-label="Закрыть" onClick={onClose} />
        {title && (
          <h2 id={titleId} className={css.title}>
            {title}
          </h2>
        )}
        <div className={css.body}>
          {children}
          {!foot && <div className={css.safeArea} />}
        </div>
        {foot && (
          <div className={css.foot}>
            {foot}
            <div className={css.safeArea} />
          </div>
        )}
      </Panel>
    </Overlay>
  );
}
