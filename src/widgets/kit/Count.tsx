import type { LucideIcon } from 'lucide-react';
import css from './Count.module.css';
import { classes } from './classes';
import { Icon } from './Icon';

interface CountProps {
  value: number;
  /** Anything above it shows as "99+". */
  max?: number;
  /** What is counted, read aloud after the number. */
  label?: string;
  size?: 'regular' | 'small';
  /** call: people in a running call. */
  tone?: 'accent' | 'call';
  icon?: LucideIcon;
}

/** A number that asks for attention. Zero shows nothing. */
export function Count({ value, max = Infinity, label, size = 'regular', tone = 'accent', icon }: CountProps) {
  if (value <= 0) return null;
  return (
    <span className={classes(css.count, css[size], css[tone])}>
      {icon && <Icon of={icon} size={12} />}
      {value > max ? `${max}+` : value}
      {label && <span className="qel-unseen"> {label}</span>}
    </span>
  );
}
