/*
 * Lays out the quick emojis as a row of toggle buttons and hands the pressed one to the caller,
 * keeping no state.
 */
import css from './QuickReactions.module.css';
import { QUICK_REACTION_EMOJIS } from './reactionEmojis';

interface QuickReactionsProps {
  /** Emojis the user has already given. */
  activeEmojis: readonly string[];
  /**
   * Also called for an emoji that is already active, so the receiver decides what a second press
   * means.
   */
  onSelect: (emoji: string) => void;
}

/** The first line of a message's action sheet. */
export function QuickReactions({ activeEmojis, onSelect }: QuickReactionsProps) {
  return (
    <div className={css.row} data-qel-mobile-reaction-row="true">
      {QUICK_REACTION_EMOJIS.map((emoji) => (
        <button
          key={emoji}
          type="button"
          aria-pressed={activeEmojis.includes(emoji)}
          data-qel-mobile-reaction-option={emoji}
          onClick={() => onSelect(emoji)}
        >
          {emoji}
        </button>
      ))}
    </div>
  );
}
