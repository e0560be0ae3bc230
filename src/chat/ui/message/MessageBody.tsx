import { normalizePoll } from '../../../../protocol/poll';
import type { Message, PollData } from '../../../../protocol/records';
import { haptic } from '../../../core/native/haptic';
import { isReadable } from '../../../widgets/forward/targets';
import { classes } from '../../../widgets/kit/classes';
import { PollBubble } from '../../../widgets/poll/PollBubble';
import { useSessionState } from '../../../widgets/session/SessionProvider';
import { attachmentKind } from '../../attachmentKind';
import type { Conversation } from '../../conversation';
import { FileBody } from './FileBody';
import css from './MessageBody.module.css';
import { MessageMeta } from './MessageMeta';
import { MessageText } from './MessageText';
import { NoteBody } from './NoteBody';

export interface BodyProps {
  message: Message;
  isOwn: boolean;
  conversation: Conversation;
}

/** What a message says or carries. */
export function MessageBody({ query, ...body }: BodyProps & { query: string }) {
  const { message, isOwn, conversation } = body;
  const poll = readPoll(message);
  if (poll) return <Poll poll={poll} {...body} />;
  if (message.type === 'voice' || message.type === 'video_note') return <NoteBody {...body} />;
  const text = <MessageText text={message.text} isOutgoing={isOwn} query={query} onUnfold={conversation.follow.stay} />;
  if (message.type === 'file') {
    return (
      <>
        <FileBody {...body} />
        {message.text && (
          <p dir="auto" className={classes(css.text, css.caption)}>
            {text}
          </p>
        )}
      </>
    );
  }
  return (
    <p dir="auto" className={classes(css.text, !isReadable(message) && css.sealed)}>
      {text}
      <MessageMeta message={message} isOwn={isOwn} className={css.end} />
    </p>
  );
}

/** media: only a thin frame around a picture; bare: no bubble at all. */
export function bubbleShape(message: Message): 'media' | 'bare' | 'plain' {
  if (message.type === 'video_note') return 'bare';
  const kind = message.type === 'file' && attachmentKind(message);
  return kind === 'picture' || kind === 'video' ? 'media' : 'plain';
}

function Poll({ poll, message, isOwn, conversation: { actions } }: BodyProps & { poll: PollData }) {
  const userId = useSessionState(({ user }) => user?.id ?? '');
  const offer = actions.offer(message);
  const withHaptic = (action: () => Promise<void>) => {
    haptic();
    return action();
  };
  return (
    <PollBubble
      poll={poll}
      messageId={message.id}
      currentUserId={userId}
      isOutgoing={isOwn}
      canClose={offer.closePoll}
      canDelete={offer.delete}
      onVote={(...vote) => withHaptic(() => actions.vote(...vote))}
      onClose={() => void withHaptic(() => actions.closePoll(message))}
      onDelete={() => void withHaptic(() => actions.deleteMessage(message.id))}
    />
  );
}

/** Some old polls stand in their message's text; others have lost their answers. */
function readPoll({ id, type, text, pollData }: Message): PollData | null {
  if (pollData || type !== 'poll') return pollData;
  return normalizePoll(text) ?? normalizePoll({ id, question: text });
}
