import type { LucideIcon } from 'lucide-react';
import { classes } from './classes';
import { Icon } from './Icon';
import css from './Sign.module.css';

interface SignProps {
  /** The character as it stands in the text: "🎤", "✓✓". */
  text: string;
  icon: LucideIcon;
  tone?: 'text' | 'accent';
}

/** A sign that belongs to a text: kept for copying and reading aloud, drawn as a line icon for the eye. */
export function Sign({ text, icon, tone = 'text' }: SignProps) {
  return (
    <span className={classes(css.sign, tone === 'accent' && css.accent)}>
      {text}
      <Icon of={icon} size={16} />
    </span>
  );
}
