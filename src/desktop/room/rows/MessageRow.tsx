/*
 * Renders one message as a focusable row with an optional day separator, the sender, the bubble
 * and, while the row is active, its action bar. Pointer and focus events write the message id into
 * the store shared by the list, and each row derives from it whether it is active. Deletion runs
 * through the frame's confirmation and then hands the focus to a neighbouring row. The `data-row`
 * and `data-ring` attributes and the tabIndex are what keyboard navigation relies on to find and
 * focus rows.
 */
import { Reply } from 'lucide-react';
import { useRef } from 'react';
import { useStore } from 'zustand';
import type { Message } from '../../../../protocol/records';
import { useRowMark } from '../../../chat/list/marks';
import { rowElementId } from '../../../chat/list/rowsInView';
import { senderOf } from '../../../chat/sender';
import { DaySeparator } from '../../../chat/ui/DaySeparator';
import type { RowProps } from '../../../chat/ui/MessageRows';
import { bubbleShape, MessageBody, needsMetaLine } from '../../../chat/ui/message/MessageBody';
import { MessageMetaLine } from '../../../chat/ui/message/MessageMeta';
import { ForwardedLine, ReplyQuote, UnseenSender } from '../../../chat/ui/message/MessageOrigin';
import { MessageReactions } from '../../../chat/ui/message/MessageReactions';
import { useMessagePolicy } from '../../../chat/ui/useChat';
import { isStickerMessage } from '../../../core/session/stickerMessage';
import { Avatar } from '../../../widgets/avatar/Avatar';
import { OneLine } from '../../../widgets/format/OneLine';
import { classes } from '../../../widgets/kit/classes';
import { Tag } from '../../../widgets/kit/Tag';
import colors from '../../../widgets/look/bubble.module.css';
import { focusWhenReachable } from '../../../widgets/panels/focusTrap';
import { useFrame } from '../../frame';
import { ActionBar } from './ActionBar';
import { pointAt, togglePicker, useList } from './listContext';
import css from './MessageRow.module.css';
import { findNeighbour } from './useRowKeys';

/** One message of the wide list: avatar, bubble and actions. */
export function MessageRow({ row, conversation }: RowProps) {
  const { message, isOwn, isNewDay, isGrouped } = row;
  const { id, replyTo, forwardedFrom } = message;
  // A sticker stands alone: without origin, quote and reactions.
  const isSticker = isStickerMessage(message);
  // Needed by the deletion, which looks for the neighbour starting from this element.
  const element = useRef<HTMLElement>(null);
  const frame = useFrame();
  // In a direct chat the visible sender line is replaced by UnseenSender, as it is for own and
  // grouped messages.
  const { isDirect, active } = useList();
  // Up to three rows can be active at once: with hoveredId a, focusedId b and pickerId c, each of
  // those rows shows its bar. As the selector gives a boolean, a pointer move from a to d renders
  // just the rows whose answer changes.
  const isActive = useStore(active, (rows) => rows.hoveredId === id || rows.focusedId === id || rows.pickerId === id);
  // `ring` ends up in `data-ring`, by which useRowKeys finds the row that was searched for or
  // jumped to. `query` goes to the parts that show text.
  const { ring, query } = useRowMark(conversation, id);
  const policy = useMessagePolicy();

  // Shared by the action bar and the message body, so both ask the same question before anything
  // is deleted.
  const confirmDelete = () =>
    frame.confirm({
      roomId: conversation.roomId,
      title: 'Удалить сообщение?',
      description: 'Сообщение будет безвозвратно удалено для всех участников чата.',
      confirmLabel: 'Удалить',
      cancelLabel: 'Отмена',
      onConfirm: async () => {
        // Must be found before the deletion: a removed row has no `[role=log]` ancestor and no
        // siblings to look up. For rows a, b, c, deleting b picks c, and deleting c picks b. A
        // list with a single row gives undefined.
        const neighbour = element.current && findNeighbour(element.current);
        // Afterwards the list is asked whether the message is really gone. If it is still there,
        // the focus isn't moved.
        await conversation.actions.deleteMessageForEveryone(id);
        // The dialog can't give the focus back to a row that is gone.
        if (!conversation.list.find(id)) focusWhenReachable(neighbour);
      },
    });

  // An inactive row has tabIndex -1: Tab skips it, but scripts can still focus it. React's onFocus
  // bubbles, so focusing a button inside marks the row as well. The day separator stays outside
  // the article and so isn't a part of the row.
  return (
    <>
      {isNewDay && <DaySeparator time={message.createdAt} className={css.day} />}
      <article
        ref={element}
        id={rowElementId(id)}
        tabIndex={isActive ? 0 : -1}
        className={classes(css.row, isOwn && css.own, isGrouped && css.grouped, isSticker && css.sticker)}
        data-row
        data-ring={ring ?? undefined}
        onPointerOver={() => pointAt(active, id)}
        onFocus={() => active.setState({ focusedId: id })}
      >
        {!isOwn && <span className={css.side}>{!isGrouped && <SenderAvatar message={message} />}</span>}
        <div className={classes(css.bubble, isOwn ? colors.outgoing : colors.incoming, css[bubbleShape(message)])}>
          {isOwn || isDirect || isGrouped ? (
            <UnseenSender message={message} isOwn={isOwn} />
          ) : (
            <SenderLine message={message} />
          )}
          {forwardedFrom && !isSticker && <ForwardedLine name={forwardedFrom} query={query} />}
          {replyTo && !isSticker && <ReplyQuote replyTo={replyTo} icon={Reply} conversation={conversation} />}
          <MessageBody
            message={message}
            isOwn={isOwn}
            query={query}
            conversation={conversation}
            onDelete={confirmDelete}
          />
          {needsMetaLine(message, policy) && <MessageMetaLine message={message} isOwn={isOwn} />}
          {!isSticker && (
            <MessageReactions
              message={message}
              isOwn={isOwn}
              conversation={conversation}
              onOpenPicker={() => togglePicker(active, id)}
            />
          )}
        </div>
        {isActive && <ActionBar message={message} isOwn={isOwn} conversation={conversation} onDelete={confirmDelete} />}
      </article>
    </>
  );
}

/**
 * Used for the first message of a group from somebody else. The grouped ones after it keep the
 * empty side column, so that their bubbles stay aligned.
 */
function SenderAvatar({ message }: { message: Message }) {
  const { openUserProfile } = useFrame();
  const name = nameOf(message);
  const frameId = message.senderFrameId;
  // Without a frame id the spread adds nothing, so the profile gets no `profileStyle` key at all
  // instead of one with an empty id.
  const open = () => openUserProfile({ ...senderOf(message), ...(frameId && { profileStyle: { frameId } }) });
  return (
    <button type="button" className={css.avatar} aria-label={`Профиль ${name}`} onClick={open}>
      <Avatar url={message.senderAvatar} name={name} frameId={frameId} size={36} glow />
    </button>
  );
}

/**
 * The name goes through nameOf, so it is never blank. The tag and the username appear only when
 * the message carries them.
 */
function SenderLine({ message }: { message: Message }) {
  return (
    <span className={css.sender}>
      <OneLine text={nameOf(message)} />
      {message.senderIsBot && <Tag>BOT</Tag>}
      {message.senderUsername && (
        <small>
          <OneLine text={`@${message.senderUsername}`} />
        </small>
      )}
    </span>
  );
}

/**
 * `||` also passes over empty strings, which `??` would keep: an empty display name with the
 * username "anna" gives "anna", and with neither the result is "U".
 */
function nameOf({ senderDisplayName, senderUsername }: Message): string {
  return senderDisplayName || senderUsername || 'U';
}
