/*
 * Draws one answer of a poll as a toggle button and keeps no state of its own. The bar, the share
 * and the tooltip appear together with `showsResult`, while the spinner takes the place of the
 * tick.
 */
import { Check } from 'lucide-react';
import type { MouseEvent } from 'react';
import { excerpt } from '../../../core/tools/excerpt';
import { Icon } from '../../kit/Icon';
import { Spinner } from '../../kit/Spinner';
import css from './PollOptionButton.module.css';
import type { OptionView } from './pollView';

interface PollOptionButtonProps {
  option: OptionView;
  showsResult: boolean;
  isPublic: boolean;
  /** The vote is on its way. */
  isBusy: boolean;
  disabled: boolean;
  /**
   * Gets the click itself, because `PollBubble` reads its time stamp to tell a double tap.
   */
  onVote: (tap: MouseEvent) => void;
}

/**
 * A busy answer is not disabled: its taps still reach `onVote`, and the caller decides which of
 * them count.
 */
export function PollOptionButton({ option, showsResult, isPublic, isBusy, disabled, onVote }: PollOptionButtonProps) {
  const { text, votesCount, votedByMe, percent } = option;
  // Names the count, so it is handed to `title` only when results may show.
  const hint = `${isPublic ? 'Публичный опрос — голосов за вариант' : 'Голосов'}: ${votesCount}`;

  return (
    <button
      type="button"
      className={css.option}
      title={showsResult ? hint : undefined}
      aria-pressed={votedByMe}
      disabled={disabled}
      onClick={onVote}
    >
      {showsResult && <span className={css.bar} style={{ width: `${percent}%` }} />}
      {isBusy ? (
        <Spinner size={20} tone="text" />
      ) : (
        <span className={css.mark}>{votedByMe && <Icon of={Check} size={12} />}</span>
      )}
      <span dir="auto" className={css.text}>
        {excerpt(text)}
      </span>
      {showsResult && (
        <span className={css.share}>
          <b>{percent}%</b> ({votesCount})
        </span>
      )}
    </button>
  );
}
