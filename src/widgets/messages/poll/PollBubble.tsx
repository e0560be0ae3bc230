/*
 * Draws a poll inside its message and turns taps on the answers into votes. What is shown comes
 * from `viewPoll`; no vote is counted here ahead of time, its option only looks busy until
 * `onVote` settles. `vote` decides by the last tap and the pending votes whether a tap is passed
 * on. The list of results opens below, for public polls that have votes.
 */
import { Check, Lock, Trash2 } from 'lucide-react';
import { type MouseEvent, useRef, useState } from 'react';
import type { PollData } from '../../../../protocol/records';
import { excerpt } from '../../../core/tools/excerpt';
import { classes } from '../../kit/classes';
import { DOUBLE_TAP_MS } from '../../kit/doubleTap';
import { Icon } from '../../kit/Icon';
import { IconButton } from '../../kit/IconButton';
import colors from '../../look/bubble.module.css';
import { QUESTION_LENGTH } from './newPoll';
import css from './PollBubble.module.css';
import { PollOptionButton } from './PollOptionButton';
import { PollResults } from './PollResults';
import { describeKind, viewPoll } from './pollView';

interface PollBubbleProps {
  poll: PollData;
  messageId: string;
  currentUserId: string;
  isOutgoing: boolean;
  /** Settles when the server has answered. Several votes may be on their way: they have to arrive in this order. */
  onVote: (pollId: string, optionId: string, messageId: string) => Promise<void> | void;
  canClose: boolean;
  onClose: () => void;
  canDelete: boolean;
  onDelete: () => void;
}

/** The body of a poll message. It always shows what the server last said. */
export function PollBubble({
  poll,
  messageId,
  currentUserId,
  isOutgoing,
  onVote,
  canClose,
  onClose,
  canDelete,
  onDelete,
}: PollBubbleProps) {
  // Options whose votes are not answered yet, in the order of the taps. One id can stand here
  // twice: in a single choice, the taps A, B, A are three votes.
  const [pending, setPending] = useState<readonly string[]>([]);
  // A ref and not state, because the next tap has to see it even if no render came between, and
  // nothing on the screen depends on it.
  const lastTap = useRef({ optionId: '', at: 0 });
  const [isOpen, setOpen] = useState(false);
  const { options, hasVoted, showsResults } = viewPoll(poll, currentUserId);
  const total = `Всего голосов: ${poll.totalVotes}`;
  const hasDetails = !poll.isAnonymous && poll.totalVotes > 0;

  // Suppose A, B, A are tapped slowly while no answer has come. In a single choice the third tap
  // is sent, since B has taken the vote away from A. In a multiple choice it is dropped, since the
  // first A is still pending. `at` is the time stamp of the click itself, in milliseconds.
  const vote = async (optionId: string, at: number) => {
    const { current: last } = lastTap;
    // Dropped taps are noted too, so in a quick run each is measured from the one before it, and
    // the whole run gives one vote.
    lastTap.current = { optionId, at };
    const isDoubleTap = last.optionId === optionId && at - last.at < DOUBLE_TAP_MS;
    // With a single choice, another answer in between has moved the vote away.
    const isOnItsWay = pending.includes(optionId) && (poll.isMultiple || last.optionId === optionId);
    // The same answer again would take the vote back, which nobody wants before it has shown.
    if (isDoubleTap || isOnItsWay) return;
    // Votes overlap, so the list is changed by function: each change builds on the latest list,
    // not on that of the render in which the tap came.
    setPending((ids) => [...ids, optionId]);
    try {
      // A poll without an id of its own goes by the id of its message.
      await onVote(poll.id || messageId, optionId, messageId);
    } finally {
      // Takes out one entry only: when the first of A, B, A is answered, B and A remain and A
      // still looks busy. A failed vote is taken out as well.
      setPending((ids) => ids.toSpliced(ids.indexOf(optionId), 1));
    }
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only keeps the clicks of its buttons from the row below
    // biome-ignore lint/a11y/useKeyWithClickEvents: the same
    <div className={classes(css.poll, isOutgoing ? colors.outgoing : colors.incoming)} onClick={keepButtonClicks}>
      <div className={css.head}>
        <span>{describeKind(poll)}</span>
        {canClose && !poll.closed && <IconButton icon={Lock} label="Закрыть опрос" size="small" onClick={onClose} />}
        {canDelete && <IconButton icon={Trash2} label="Удалить опрос" size="small" danger onClick={onDelete} />}
      </div>
      <h3 dir="auto">{excerpt(poll.question, QUESTION_LENGTH) || 'Опрос'}</h3>

      {options.length === 0 && <p className={css.none}>Варианты ответа недоступны</p>}
      {options.map((option) => (
        <PollOptionButton
          key={option.id}
          option={option}
          showsResult={showsResults}
          isPublic={!poll.isAnonymous}
          isBusy={pending.includes(option.id)}
          disabled={poll.closed}
          onVote={({ timeStamp }) => void vote(option.id, timeStamp)}
        />
      ))}

      <div className={css.foot}>
        {hasDetails ? (
          <button
            type="button"
            className={css.total}
            title="Публичный опрос: нажмите для деталей"
            aria-expanded={isOpen}
            onClick={() => setOpen(!isOpen)}
          >
            {total}
          </button>
        ) : (
          <span>{total}</span>
        )}
        {poll.closed ? (
          <span className={css.closed}>
            <Icon of={Lock} size={14} />
            Опрос закрыт
          </span>
        ) : (
          hasVoted && (
            <span className={css.closed}>
              <Icon of={Check} size={14} />
              Ваш голос учтён
            </span>
          )
        )}
      </div>
      {hasDetails && isOpen && <PollResults options={options} onHide={() => setOpen(false)} />}
    </div>
  );
}

/**
 * Clicks on the question or between the buttons still reach the row. `closest` also covers a click
 * that lands on an icon or a text inside a button.
 */
function keepButtonClicks(event: MouseEvent) {
  if (event.target instanceof Element && event.target.closest('button')) event.stopPropagation();
}
