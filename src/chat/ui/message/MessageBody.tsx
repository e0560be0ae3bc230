import { normalizePoll } from '../../../../protocol/poll';
import type { Message, PollData } from '../../../../protocol/records';
import { haptic } from '../../../core/native/haptic';
import { isStickerMessage } from '../../../core/session/stickerMessage';
import { classes } from '../../../widgets/kit/classes';
import { isReadable } from '../../../widgets/messages/forward/targets';
import { PollBubble } from '../../../widgets/messages/poll/PollBubble';
import { useSessionState } from '../../../widgets/session/SessionProvider';
import { attachmentKind } from '../../attachmentKind';
import type { Conversation } from '../../conversation';
import type { MessagePolicy } from '../../messagePolicy';
import { useMessagePolicy } from '../useChat';
import { FileBody } from './FileBody';
import css from './MessageBody.module.css';
import { MessageMeta } from './MessageMeta';
import { MessageText } from './MessageText';
import { NoteBody } from './NoteBody';

export interface BodyProps {
  message: Message;
  isOwn: boolean;
  conversation: Conversation;
  /** The search query, from `useRowMark`. */
  query: string;
}

interface MessageBodyProps extends BodyProps {
  /** A poll has its own delete button. The layout decides whether to ask first. */
  onDelete: () => void;
}

/** What a message says or carries. The row adds a `MessageMetaLine` where `needsMetaLine` says so. */
export function MessageBody({ onDelete, ...body }: MessageBodyProps) {
  const { message, isOwn, conversation, query } = body;
  const policy = useMessagePolicy();
  const poll = readPoll(message);
  if (poll) return <Poll poll={poll} onDelete={onDelete} {...body} />;
  if (message.type === 'voice' || message.type === 'video_note') return <NoteBody {...body} />;

  const text = <MessageText text={message.text} isOutgoing={isOwn} query={query} onUnfold={conversation.follow.stay} />;
  const meta = <MessageMeta message={message} isOwn={isOwn} className={css.end} />;
  if (message.type === 'file') {
    const holdsMeta = !needsMetaLine(message, policy);
    return (
      <>
        <FileBody {...body} showsMeta={holdsMeta && !message.text} />
        {message.text && !isStickerMessage(message) && (
          <p dir="auto" className={classes(css.text, css.caption, holdsMeta && css.captionWithMeta)}>
            {text}
            {holdsMeta && meta}
          </p>
        )}
      </>
    );
  }
  return (
    <p dir="auto" className={classes(css.text, !isReadable(message) && css.unreadable)}>
      {text}
      {meta}
    </p>
  );
}

/** False where the body draws the time itself: at the end of a text, below a round video note, in a picture. */
export function needsMetaLine(message: Message, { metaInsidePicture }: MessagePolicy): boolean {
  const { type, pollData } = message;
  if (pollData) return true;
  if (type === 'file') return !metaInsidePicture || attachmentKind(message) !== 'picture';
  return type === 'voice' || type === 'poll';
}

/** media: only a thin frame around a picture; bare: no bubble at all. */
export function bubbleShape(message: Message): 'media' | 'bare' | 'plain' {
  if (message.type === 'video_note' || isStickerMessage(message)) return 'bare';
  const kind = message.type === 'file' && attachmentKind(message);
  return kind === 'picture' || kind === 'video' ? 'media' : 'plain';
}

function Poll({ poll, message, isOwn, conversation: { actions }, onDelete }: MessageBodyProps & { poll: PollData }) {
  const userId = useSessionState(({ user }) => user?.id ?? '');
  const offer = actions.offer(message);
  const vote = (pollId: string, optionId: string, messageId: string) => {
    haptic();
    return actions.submitPollVote(pollId, optionId, messageId);
  };
  const close = () => {
    haptic();
    void actions.submitPollClose(message);
  };
  return (
    <PollBubble
      poll={poll}
      messageId={message.id}
      currentUserId={userId}
      isOutgoing={isOwn}
      canClose={offer.closePoll}
      canDelete={offer.delete}
      onVote={vote}
      onClose={close}
      onDelete={onDelete}
    />
  );
}

/** Some old polls are stored as JSON in the message's text; of others only the question is left. */
function readPoll({ id, type, text, pollData }: Message): PollData | null {
  if (pollData || type !== 'poll') return pollData;
  return normalizePoll(text) ?? normalizePoll({ id, question: text });
}
