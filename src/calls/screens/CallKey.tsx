import type { LucideIcon } from 'lucide-react';
import type { ComponentProps } from 'react';
import { haptic } from '../../core/native/haptic';
import { classes } from '../../widgets/kit/classes';
import { Icon } from '../../widgets/kit/Icon';
import css from './CallKey.module.css';

interface CallKeyProps extends Omit<ComponentProps<'button'>, 'children' | 'onClick'> {
  icon: LucideIcon;
  label: string;
  /** Text under a smaller icon. */
  caption?: string;
  /** run, live: something is on; off, warn: something is silenced; record: it is being recorded; leave: ends the call. */
  tone?: 'run' | 'live' | 'off' | 'warn' | 'record' | 'leave';
  hapticMs?: number;
  onClick: () => void;
}

export function CallKey({ icon, label, caption, tone, hapticMs, onClick, ...attributes }: CallKeyProps) {
  const press = () => {
    haptic(hapticMs);
    onClick();
  };
  return (
    <button
      type="button"
      title={label}
      {...attributes}
      aria-label={label}
      className={classes(css.key, tone && css[tone])}
      onClick={press}
    >
      <Icon of={icon} size={caption ? 20 : 24} />
      {caption && <span>{caption}</span>}
    </button>
  );
}

/** Holds the place of a key that only exists now and then, or its neighbours would move under the finger. */
export function AbsentKey({ icon }: Pick<CallKeyProps, 'icon'>) {
  return (
    <span className={classes(css.key, css.absent)} aria-hidden="true">
      <Icon of={icon} size={24} />
    </span>
  );
}
