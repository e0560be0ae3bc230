import { Forward } from 'lucide-react';
import type { Message } from '../../../protocol/records';
import { useRowMark } from '../../chat/list/marks';
import type { Row } from '../../chat/list/rows';
import { rowElementId } from '../../chat/list/scrollFollow';
import type { RowProps } from '../../chat/ui/MessageRows';
import { bubbleShape, MessageBody } from '../../chat/ui/message/MessageBody';
import { MessageMeta } from '../../chat/ui/message/MessageMeta';
import { excerpt } from '../../core/excerpt';
import { haptic } from '../../core/native/haptic';
import { Avatar } from '../../widgets/avatar/Avatar';
import { OneLine } from '../../widgets/format/OneLine';
import { classes } from '../../widgets/kit/classes';
import { Icon } from '../../widgets/kit/Icon';
import { Tag } from '../../widgets/kit/Tag';
import colors from '../../widgets/look/bubble.module.css';
import { MessageReactionsBar } from '../../widgets/reactions/MessageReactionsBar';
import { useSession } from '../../widgets/session/SessionProvider';
import { useFrame } from '../frame';
import css from './MessageRow.module.css';
import { useRoomScreen } from './roomScreen';

/** One message in its place: whose it is, what it answers, and what others say to it. */
export function MessageRow({ row, conversation }: RowProps) {
  const { message, isOwn, day, isGrouped } = row;
  const { isDirect, openMenu } = useRoomScreen();
  const { ring, query } = useRowMark(conversation, message.id);
  const { replyTo, forwardedFrom } = message;
  const hasFace = !isOwn && !isDirect;

  return (
    <>
      {day && <div className={css.day}>{day}</div>}
      <div
        id={rowElementId(message.id)}
        className={classes(css.row, isOwn && css.own, isGrouped && css.grouped)}
        data-ring={ring === 'hit' ? undefined : (ring ?? undefined)}
      >
        {hasFace && <span className={css.side}>{!isGrouped && <Face message={message} />}</span>}
        <div className={classes(css.bubble, isOwn ? colors.outgoing : colors.incoming, css[bubbleShape(message)])}>
          {forwardedFrom && (
            <span className={css.forwarded}>
              <Icon of={Forward} size={14} /> Переслано от <b dir="auto">{excerpt(forwardedFrom)}</b>
            </span>
          )}
          {replyTo && (
            <button type="button" className={css.quote} onClick={() => conversation.follow.jumpTo(replyTo.id, 'quote')}>
              <b>
                <OneLine text={replyTo.senderName} />
              </b>
              <span>
                <OneLine text={replyTo.text} />
              </span>
            </button>
          )}
          {hasFace && !isGrouped && !forwardedFrom && (
            <span className={css.sender}>
              <OneLine text={nameOf(message)} />
              {message.senderIsBot && <Tag>BOT</Tag>}
            </span>
          )}
          <MessageBody message={message} isOwn={isOwn} query={query} conversation={conversation} />
          {message.reactions.length > 0 && <Reactions row={row} conversation={conversation} />}
          {hasOwnLine(message) && <MessageMeta message={message} isOwn={isOwn} className={css.metaLine} />}
          <button
            type="button"
            tabIndex={-1}
            className={css.menu}
            aria-label="Действия с сообщением"
            data-row-menu
            onClick={() => openMenu(message.id)}
          />
        </div>
      </div>
    </>
  );
}

function Face({ message }: { message: Message }) {
  const { openUser } = useFrame();
  const { senderId, senderUsername, senderDisplayName, senderAvatar, senderAvatarOriginal } = message;
  const open = () =>
    openUser({
      id: senderId,
      username: senderUsername,
      displayName: senderDisplayName,
      avatarUrl: senderAvatar,
      avatarOriginalUrl: senderAvatarOriginal,
      isDev: message.senderIsDev,
      isBot: message.senderIsBot,
    });
  return (
    <button type="button" className={css.face} aria-label={`Профиль ${nameOf(message)}`} onClick={open}>
      <Avatar url={senderAvatar} name={nameOf(message)} frameId={message.senderFrameId} size={32} />
    </button>
  );
}

function Reactions({ row: { message, isOwn }, conversation }: Pick<RowProps, 'conversation'> & { row: Row }) {
  const { store } = useSession();
  const { openMenu } = useRoomScreen();
  return (
    <MessageReactionsBar
      messageId={message.id}
      reactions={message.reactions}
      currentUserId={store.getState().user?.id ?? ''}
      isOwnMessage={isOwn}
      onToggleReaction={(emoji) => {
        haptic();
        void conversation.actions.toggleReaction(message.id, emoji);
      }}
      onOpenMorePicker={() => openMenu(message.id)}
    />
  );
}

/** A text has its time in the last line, a round video note below its circle. */
function hasOwnLine({ type, pollData }: Message): boolean {
  return pollData !== null || !['text', 'system', 'video_note'].includes(type);
}

function nameOf({ senderDisplayName, senderUsername }: Message): string {
  return senderDisplayName || senderUsername || '?';
}
