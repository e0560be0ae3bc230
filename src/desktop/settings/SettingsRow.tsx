/*
 * Building blocks for settings screens: a card with an optional heading, a row with a control at
 * its end, and a row that is itself a button. Both rows share one label component and one row
 * class, so they stay alike.
 */
import type { LucideIcon } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { Icon } from '../../widgets/kit/Icon';
import css from './SettingsRow.module.css';

/** A card of rows that belong together. */
export function SettingsGroup({ heading, children }: { heading?: string; children: ReactNode }) {
  return (
    <section className={css.group}>
      {heading && <h3>{heading}</h3>}
      <div className={css.card}>{children}</div>
    </section>
  );
}

interface SettingsRowProps {
  icon: LucideIcon;
  title: string;
  hint?: string;
  /** The control at the row's end. */
  children: ReactNode;
}

/**
 * The rest object holds the icon, title and hint, and goes to the label unchanged.
 */
export function SettingsRow({ children, ...label }: SettingsRowProps) {
  return (
    <div className={css.row}>
      <RowLabel {...label} />
      {children}
    </div>
  );
}

/**
 * The three omitted props are set by the component itself. Other button attributes, such as
 * `onClick` and data attributes, pass through.
 */
interface SettingsRowButtonProps extends Omit<ComponentProps<'button'>, 'children' | 'className' | 'type'> {
  icon: LucideIcon;
  title: string;
  /** Turns over while the row is `aria-expanded`. */
  arrow: LucideIcon;
}

/** A row that is pressed as a whole. */
export function SettingsRowButton({ icon, title, arrow, ...attributes }: SettingsRowButtonProps) {
  // The spread comes first so that the fixed `type` and class win. Without `type="button"` a row
  // inside a form would submit it.
  return (
    <button {...attributes} type="button" className={css.row}>
      <RowLabel icon={icon} title={title} />
      <Icon of={arrow} size={20} className={css.arrow} />
    </button>
  );
}

function RowLabel({ icon, title, hint }: Omit<SettingsRowProps, 'children'>) {
  return (
    <>
      <span className={css.icon}>
        <Icon of={icon} size={20} />
      </span>
      <span className={css.words}>
        <b>{title}</b>
        {hint && <small>{hint}</small>}
      </span>
    </>
  );
}
