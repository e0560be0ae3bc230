import { classes } from './classes';
import css from './Spinner.module.css';

interface SpinnerProps {
  size?: 16 | 20 | 32;
  /** text: in the colour of the words beside it, as on a button. */
  tone?: 'accent' | 'text';
  /** Read aloud when nothing else says what is on its way. */
  label?: string;
}

export function Spinner({ size = 20, tone = 'accent', label }: SpinnerProps) {
  const look = { className: classes(css.spinner, css[tone]), style: { width: size, height: size } };
  return label ? <span {...look} role="status" aria-label={label} /> : <span {...look} aria-hidden="true" />;
}
