/*
 * Renders the toolbar of actions for one message and the reaction picker that belongs to it. Which
 * optional buttons appear is decided by the conversation's actions, while the pin and picker
 * states are read from shared stores. Clicks go to the conversation, to the forward function of
 * the list or, for deletion, to the row. MessageRow mounts the bar only for an active row, so no
 * state that must last is kept here.
 */
import { Copy, Download, Forward, Pencil, Pin, Reply, SmilePlus, Sticker, Trash2 } from 'lucide-react';
import type { ComponentProps } from 'react';
import { useStore } from 'zustand';
import type { Message } from '../../../../protocol/records';
import { attachmentKind } from '../../../chat/attachmentKind';
import type { Conversation } from '../../../chat/conversation';
import { findRoom } from '../../../core/session/sessionState';
import { classes } from '../../../widgets/kit/classes';
import { IconButton } from '../../../widgets/kit/IconButton';
import { ReactionPickerPopover } from '../../../widgets/messages/reactions/ReactionPickerPopover';
import { useSessionState } from '../../../widgets/session/SessionProvider';
import css from './ActionBar.module.css';
import { togglePicker, useList } from './listContext';

interface ActionBarProps {
  message: Message;
  /**
   * Picks the side on which the bar stands and the edge to which the picker is aligned.
   */
  isOwn: boolean;
  conversation: Conversation;
  /**
   * Called at once on a click: the bar doesn't ask for confirmation, so the caller has to.
   */
  onDelete: () => void;
}

/** Floats beside its bubble while the row is pointed at or has the focus. */
export function ActionBar({ message, isOwn, conversation, onDelete }: ActionBarProps) {
  const { actions, attachments, composer, roomId } = conversation;
  const { id, reactions } = message;
  // `active` is shared by the rows of the list. Since it holds one pickerId, opening the picker of
  // a second message closes that of the first.
  const { active, forward } = useList();
  // The same pickerId keeps the row active in MessageRow, so the bar and its picker stay mounted
  // when the pointer moves to another row.
  const isPickerOpen = useStore(active, ({ pickerId }) => pickerId === id);
  // The flag carries no message id: while a pin request runs, the pin button is marked as disabled
  // in whichever bar is shown, not just in that of the message being pinned.
  const isPinBusy = useStore(actions.store, (state) => state.isPinBusy);
  // A room has one pinned message id, so pinning another message turns this false. A room that
  // isn't found counts as not pinned.
  const isPinned = useSessionState((state) => findRoom(state, roomId)?.pinnedMessageId === id);
  const userId = useSessionState(({ user }) => user?.id ?? '');
  // Governs editing, copying, forwarding, adding a sticker, saving and deleting. Reacting,
  // replying and pinning are offered for each message.
  const offer = actions.offer(message);

  // The buttons must stay direct children of the toolbar: useRowKeys finds them with
  // `[role=toolbar] > button`, and a wrapper would take them out of the arrow keys and shift the
  // edge where Tab leaves the list.
  return (
    <div className={classes(css.track, isOwn && css.own)}>
      <div role="toolbar" aria-label="Действия с сообщением" className={classes(css.bar, isPickerOpen && css.open)}>
        <Action
          icon={SmilePlus}
          label="Поставить реакцию"
          aria-haspopup="dialog"
          aria-expanded={isPickerOpen}
          data-qel-react-btn="true"
          onClick={() => togglePicker(active, id)}
        />
        <Action icon={Reply} label="Ответить" onClick={() => composer.setReply(message)} />
        {offer.edit && (
          <Action
            icon={Pencil}
            label="Редактировать сообщение"
            title="Редактировать"
            data-qel-edit-msg-btn="true"
            onClick={() => composer.startEdit(message)}
          />
        )}
        {offer.copy && (
          <Action
            icon={Copy}
            label="Копировать текст"
            data-qel-copy-msg-btn="true"
            onClick={() => void actions.copyText(message)}
          />
        )}
        {offer.forward && <Action icon={Forward} label="Переслать" onClick={() => forward(message)} />}
        {offer.addSticker && (
          <Action
            icon={Sticker}
            label="Добавить в мои стикеры"
            onClick={() => void conversation.stickerOffer.show(message)}
          />
        )}
        {offer.save && (
          <Action
            icon={Download}
            label={attachmentKind(message) === 'picture' ? 'Скачать фото' : 'Скачать файл'}
            onClick={() => void attachments.downloadAttachment(message, 'menu')}
          />
        )}
        <Action
          icon={Pin}
          label={isPinned ? 'Открепить сообщение' : 'Закрепить сообщение'}
          solid={isPinned}
          data-pinned={isPinned}
          // A disabled button would drop the focus. A second request is ignored anyway.
          aria-disabled={isPinBusy}
          data-qel-pin-msg-btn="true"
          onClick={() => void actions.togglePinMessage(id)}
        />
        {offer.delete && <Action icon={Trash2} label="Удалить сообщение" danger onClick={onDelete} />}
        <ReactionPickerPopover
          open={isPickerOpen}
          align={isOwn ? 'right' : 'left'}
          activeEmojis={reactions.filter(({ userIds }) => userIds.includes(userId)).map(({ emoji }) => emoji)}
          onSelect={(emoji) => void actions.toggleReactionOptimistic(id, emoji)}
          onClose={() => active.setState({ pickerId: null })}
        />
      </div>
    </div>
  );
}

/**
 * Gives the buttons of the bar their common class. It comes after the spread, so a className
 * passed by a caller has no effect.
 */
function Action(button: ComponentProps<typeof IconButton>) {
  return <IconButton {...button} className={css.action} />;
}
