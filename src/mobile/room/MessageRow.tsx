/*
 * Draws one message with its day separator, avatar, origin lines, content, reactions and meta
 * line. Whose message it is, whether it continues a group and whether the room is direct decide
 * which of the parts around the content appear. The menu isn't drawn here: the row only reports
 * its id through the screen's context. Deleting goes straight to the conversation's actions, and
 * the row changes when the list hands it new data.
 */
import type { Message } from '../../../protocol/records';
import { useRowMark } from '../../chat/list/marks';
import { rowElementId } from '../../chat/list/rowsInView';
import { senderOf } from '../../chat/sender';
import { DaySeparator } from '../../chat/ui/DaySeparator';
import type { RowProps } from '../../chat/ui/MessageRows';
import { bubbleShape, MessageBody, needsMetaLine } from '../../chat/ui/message/MessageBody';
import { MessageMetaLine } from '../../chat/ui/message/MessageMeta';
import { ForwardedLine, ReplyQuote, UnseenSender } from '../../chat/ui/message/MessageOrigin';
import { MessageReactions } from '../../chat/ui/message/MessageReactions';
import { useMessagePolicy } from '../../chat/ui/useChat';
import { haptic } from '../../core/native/haptic';
import { Avatar } from '../../widgets/avatar/Avatar';
import { OneLine } from '../../widgets/format/OneLine';
import { classes } from '../../widgets/kit/classes';
import { Tag } from '../../widgets/kit/Tag';
import colors from '../../widgets/look/bubble.module.css';
import { useFrame } from '../frame';
import css from './MessageRow.module.css';
import { useRoomScreen } from './roomScreen';

/** One message of the compact list: avatar, bubble and what stands in it. */
export function MessageRow({ row, conversation }: RowProps) {
  const { message, isOwn, isNewDay, isGrouped } = row;
  const { isDirect, openMenu } = useRoomScreen();
  // `ring` marks the row as a whole, while `query` goes down to the texts inside the bubble.
  const { ring, query } = useRowMark(conversation, message.id);
  const policy = useMessagePolicy();
  const { replyTo, forwardedFrom } = message;
  // The avatar column exists just for other people's messages in rooms that aren't direct.
  const hasSide = !isOwn && !isDirect;
  // The name stands on the first message of a group and gives way to the forwarded line. If Anna
  // writes two grouped messages in a group chat, the first shows her name and the second doesn't;
  // in a direct chat neither does.
  const showsSender = hasSide && !isGrouped && !forwardedFrom;
  // Serves both the menu button and the reactions' picker, since the sheet it opens has the quick
  // reactions too.
  const showMenu = () => openMenu(message.id);
  const remove = () => {
    haptic();
    void conversation.actions.deleteMessageForEveryone(message.id);
  };

  // The attribute is left out both for `hit` and for no ring at all. Grouped rows keep the side
  // column and drop only the avatar from it. Whenever the visible name is missing, `UnseenSender`
  // takes its place in the bubble. The menu button has `tabIndex={-1}`, so Tab doesn't stop at it
  // in every row.
  return (
    <>
      {isNewDay && <DaySeparator time={message.createdAt} className={css.day} />}
      <div
        id={rowElementId(message.id)}
        className={classes(css.row, isOwn && css.own, isGrouped && css.grouped)}
        data-ring={ring === 'hit' ? undefined : (ring ?? undefined)}
      >
        {hasSide && <span className={css.side}>{!isGrouped && <SenderAvatar message={message} />}</span>}
        <div className={classes(css.bubble, isOwn ? colors.outgoing : colors.incoming, css[bubbleShape(message)])}>
          {!showsSender && <UnseenSender message={message} isOwn={isOwn} />}
          {forwardedFrom && <ForwardedLine name={forwardedFrom} query={query} />}
          {replyTo && <ReplyQuote replyTo={replyTo} conversation={conversation} />}
          {showsSender && (
            <span className={css.sender}>
              <OneLine text={nameOf(message)} />
              {message.senderIsBot && <Tag>BOT</Tag>}
            </span>
          )}
          <MessageBody message={message} isOwn={isOwn} query={query} conversation={conversation} onDelete={remove} />
          <MessageReactions message={message} isOwn={isOwn} conversation={conversation} onOpenPicker={showMenu} />
          {needsMetaLine(message, policy) && <MessageMetaLine message={message} isOwn={isOwn} />}
          <button
            type="button"
            tabIndex={-1}
            className={css.menu}
            aria-label="Действия с сообщением"
            data-row-menu
            onClick={showMenu}
          />
        </div>
      </div>
    </>
  );
}

/**
 * Takes the sender from the message itself, so it needs no look at the room's members.
 */
function SenderAvatar({ message }: { message: Message }) {
  const { openUserProfile } = useFrame();
  const open = () => openUserProfile(senderOf(message));
  return (
    <button type="button" className={css.avatar} aria-label={`Профиль ${nameOf(message)}`} onClick={open}>
      <Avatar url={message.senderAvatar} name={nameOf(message)} frameId={message.senderFrameId} size={32} />
    </button>
  );
}

/**
 * `||` skips empty names as well as missing ones: an empty display name with the username "anna"
 * gives "anna", and with neither the result is "?". The avatar and its label use it too, so they
 * agree with the name in the bubble.
 */
function nameOf({ senderDisplayName, senderUsername }: Message): string {
  return senderDisplayName || senderUsername || '?';
}
