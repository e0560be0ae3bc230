import { Check, Lock, Trash2 } from 'lucide-react';
import { type MouseEvent, useState } from 'react';
import type { PollData } from '../../../../protocol/records';
import { excerpt } from '../../../core/tools/excerpt';
import { classes } from '../../kit/classes';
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
  /** Settles when the server has answered; until then no further tap counts. */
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
  const [votingFor, setVotingFor] = useState<string | null>(null);
  const [isOpen, setOpen] = useState(false);
  const { options, hasVoted, showsResults } = viewPoll(poll, currentUserId);
  const total = `Всего голосов: ${poll.totalVotes}`;
  const hasDetails = !poll.isAnonymous && poll.totalVotes > 0;

  // A second tap would take the vote back.
  const vote = async (optionId: string) => {
    if (votingFor) return;
    setVotingFor(optionId);
    try {
      await onVote(poll.id || messageId, optionId, messageId);
    } finally {
      setVotingFor(null);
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
          isBusy={votingFor === option.id}
          disabled={poll.closed}
          onVote={() => vote(option.id)}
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

function keepButtonClicks(event: MouseEvent) {
  if (event.target instanceof Element && event.target.closest('button')) event.stopPropagation();
}
