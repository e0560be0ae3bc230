import type { ComponentType } from 'react';
import { normalizePoll } from '../../../../protocol/poll';
import type { Message, MessageType, PollData } from '../../../../protocol/records';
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
export function MessageBody(body: MessageBodyProps) {
  const { type, pollData } = body.message;
  const Body = BODIES[pollData ? 'poll' : type];
  return <Body {...body} />;
}

function TextBody({ message, isOwn, conversation, query }: BodyProps) {
  return (
    <p dir="auto" className={classes(css.text, !isReadable(message) && css.unreadable)}>
      <MessageText text={message.text} isOutgoing={isOwn} query={query} onUnfold={conversation.follow.stay} />
      <MessageMeta message={message} isOwn={isOwn} className={css.end} />
    </p>
  );
}

function CaptionedFile(body: BodyProps) {
  const { message, isOwn, conversation, query } = body;
  const holdsMeta = !needsMetaLine(message, useMessagePolicy());
  return (
    <>
      <FileBody {...body} showsMeta={holdsMeta && !message.text} />
      {message.text && !isStickerMessage(message) && (
        <p dir="auto" className={classes(css.text, css.caption, holdsMeta && css.captionWithMeta)}>
          <MessageText text={message.text} isOutgoing={isOwn} query={query} onUnfold={conversation.follow.stay} />
          {holdsMeta && <MessageMeta message={message} isOwn={isOwn} className={css.end} />}
        </p>
      )}
    </>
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

function Poll(body: MessageBodyProps) {
  const { message, isOwn, conversation, onDelete } = body;
  const { actions } = conversation;
  const userId = useSessionState(({ user }) => user?.id ?? '');
  const poll = readPoll(message);
  if (!poll) return <TextBody {...body} />;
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
function readPoll({ id, text, pollData }: Message): PollData | null {
  return pollData ?? normalizePoll(text) ?? normalizePoll({ id, question: text });
}

const BODIES = {
  text: TextBody,
  system: TextBody,
  file: CaptionedFile,
  voice: NoteBody,
  video_note: NoteBody,
  poll: Poll,
} satisfies Record<MessageType, ComponentType<MessageBodyProps>>;
