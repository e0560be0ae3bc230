import type { LucideIcon } from 'lucide-react';
import { classes } from './classes';
import css from './EmojiIcon.module.css';
import { Icon } from './Icon';

interface EmojiIconProps {
  /** The character as it stands in the text: "🎤", "✓✓". */
  text: string;
  icon: LucideIcon;
  tone?: 'text' | 'accent';
  /** The text goes on with a space or comma of its own. */
  inline?: boolean;
  /** Read aloud instead of a character that says nothing by itself. */
  label?: string;
}

/** A sign that belongs to a text: kept for copying and reading aloud, drawn as a line icon for the eye. */
export function EmojiIcon({ text, icon, tone = 'text', inline, label }: EmojiIconProps) {
  return (
    <span
      className={classes(css.sign, inline && css.inline, tone === 'accent' && css.accent)}
      {...(label && { role: 'img', 'aria-label': label })}
    >
      {text}
      <Icon of={icon} size={16} />
    </span>
  );
}
