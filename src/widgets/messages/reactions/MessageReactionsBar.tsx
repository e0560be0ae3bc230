/*
 * Draws a pill for each emoji that still has a count, and a button for more emojis if the caller
 * can open them. The bar changes no reactions itself: a press goes to onToggleReaction, and new
 * reactions come back as props. useBursts compares those with the previous ones and tells which
 * pills have to burst.
 */
import { SmilePlus } from 'lucide-react';
import type { MouseEvent } from 'react';
import type { Reaction } from '../../../../protocol/records';
import { classes } from '../../kit/classes';
import { Icon } from '../../kit/Icon';
import colors from '../../look/bubble.module.css';
import { Burst } from './Burst';
import css from './MessageReactionsBar.module.css';
import { useBursts } from './useBursts';

interface MessageReactionsBarProps {
  messageId: string;
  reactions: readonly Reaction[];
  currentUserId: string;
  isOwnMessage: boolean;
  /**
   * Called with the same argument to give a reaction and to take it back; the receiver tells them
   * apart.
   */
  onToggleReaction: (emoji: string) => void;
  /** Opens more emojis beside the button it is given. */
  onOpenMorePicker?: (anchor: HTMLElement) => void;
}

/** What people answered with an emoji, under their message. */
export function MessageReactionsBar({
  messageId,
  reactions,
  currentUserId,
  isOwnMessage,
  onToggleReaction,
  onOpenMorePicker,
}: MessageReactionsBarProps) {
  // Stands before the early return, since hooks must run in every render. It takes the unfiltered
  // list and so follows the counts even while no pill is shown.
  const [bursts, endBurst] = useBursts(reactions);
  const shown = reactions.filter((reaction) => reaction.count > 0);
  if (shown.length === 0) return null;

  const openMore = (event: MouseEvent<HTMLElement>) => {
    event.stopPropagation();
    onOpenMorePicker?.(event.currentTarget);
  };

  return (
    <div
      className={classes(css.bar, isOwnMessage ? colors.outgoing : colors.incoming, isOwnMessage && css.own)}
      data-qel-reactions-bar={messageId}
    >
      {shown.map(({ emoji, count, userIds }) => {
        const isActive = userIds.includes(currentUserId);
        // The number serves as a key for the count and the sparks: when it goes from 1 to 2, both
        // are mounted anew and their animations restart. Once the burst ends it is undefined, and
        // the count loses its bump.
        const burst = bursts[emoji];
        const toggle = (event: MouseEvent) => {
          event.stopPropagation();
          onToggleReaction(emoji);
        };
        return (
          <button
            key={emoji}
            type="button"
            className={css.pill}
            title={isActive ? 'Нажмите, чтобы убрать реакцию' : 'Поддержать реакцию'}
            aria-pressed={isActive}
            data-qel-reaction-pill={emoji}
            data-qel-reaction-active={isActive}
            onClick={toggle}
          >
            <span className={css.emoji}>{emoji}</span>
            <span key={`count${burst}`} className={burst ? css.bump : undefined}>
              {count}
            </span>
            {burst && <Burst key={burst} emoji={emoji} onEnd={() => endBurst(emoji)} />}
          </button>
        );
      })}
      {onOpenMorePicker && (
        <button
          type="button"
          className={classes(css.pill, css.more)}
          title="Добавить реакцию"
          aria-label="Добавить реакцию"
          data-qel-reaction-add-more="true"
          onClick={openMore}
        >
          <Icon of={SmilePlus} size={16} />
        </button>
      )}
    </div>
  );
}
