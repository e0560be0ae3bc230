/*
 * Lists what can be done with one message, with quick reactions on top. `actions.offer` decides
 * which of the optional entries appear, while replying and pinning are there for every message.
 * Each entry is made by `item`, which closes the sheet and then acts, so the actions must not
 * count on the sheet still being open. The work itself is done by the conversation's composer,
 * actions, attachments and sticker offer, or by the parent in the case of forwarding.
 */
import { Copy, Download, Forward, type LucideIcon, Pencil, Pin, PinOff, Reply, Sticker, Trash2 } from 'lucide-react';
import type { Message } from '../../../protocol/records';
import type { Conversation } from '../../chat/conversation';
import { haptic } from '../../core/native/haptic';
import { isStickerMessage } from '../../core/session/stickerMessage';
import { excerptFileName } from '../../core/tools/excerpt';
import { useRoom } from '../../rooms/useRoom';
import { Icon } from '../../widgets/kit/Icon';
import { QuickReactions } from '../../widgets/messages/reactions/QuickReactions';
import { Sheet } from '../../widgets/panels/Sheet';
import { SheetItem } from '../../widgets/panels/SheetItem';
import { useSessionState } from '../../widgets/session/SessionProvider';
import css from './MessageActionSheet.module.css';

interface MessageActionSheetProps {
  message: Message;
  conversation: Conversation;
  onForward: () => void;
  onClose: () => void;
}

export function MessageActionSheet({ message, conversation, onForward, onClose }: MessageActionSheetProps) {
  const { actions, attachments, composer } = conversation;
  const userId = useSessionState(({ user }) => user?.id) ?? '';
  // The room keeps a single pinned id. If the room isn't found, this is false and the sheet offers
  // to pin.
  const isPinned = useRoom(message.roomId)?.pinnedMessageId === message.id;
  const offer = actions.offer(message);
  // The emojis this user has already given, for marking them as active. With 👍 from users a and b
  // and ❤️ from b alone, user a gets just 👍.
  const ownEmojis = message.reactions.filter(({ userIds }) => userIds.includes(userId)).map(({ emoji }) => emoji);

  // Props for one `SheetItem`, to be spread into it. The result of `act` is ignored, so it may
  // return a promise or nothing.
  const item = (icon: LucideIcon, label: string, hint: string | undefined, act: () => unknown) => ({
    icon: <Icon of={icon} size={20} />,
    label,
    hint,
    // Closing comes first, so a dialog that `act` opens isn't met by a close that follows it. The
    // message stays at hand after that, because `act` has captured it.
    onClick: () => {
      onClose();
      act();
    },
  });
  // Reactions don't pass through `item`, so this closes the sheet itself.
  const react = (emoji: string) => {
    onClose();
    haptic();
    void actions.toggleReactionOptimistic(message.id, emoji);
  };
  // No `onClose` here: `item` has already called it by the time this runs.
  const remove = () => {
    haptic();
    void actions.deleteMessageForEveryone(message.id);
  };

  // Both pin entries call the same toggle; `isPinned` changes only the icon and the texts. The
  // hint for saving is the shortened file name, except for stickers and files without a name,
  // which get a general text.
  return (
    <Sheet open onClose={onClose} title="Действия с сообщением" className={css.sheet}>
      <QuickReactions activeEmojis={ownEmojis} onSelect={react} />
      <SheetItem {...item(Reply, 'Ответить', 'Цитировать это сообщение в ответе', () => composer.setReply(message))} />
      {offer.edit && (
        <SheetItem
          {...item(
            Pencil,
            'Редактировать',
            message.type === 'file' ? 'Изменить подпись к вложению' : 'Изменить текст сообщения',
            () => composer.startEdit(message),
          )}
        />
      )}
      {offer.forward && <SheetItem {...item(Forward, 'Переслать', 'Отправить в другой чат', onForward)} />}
      <SheetItem
        data-qel-m-pin-btn="true"
        {...(isPinned
          ? item(PinOff, 'Открепить сообщение', 'Убрать сообщение из шапки чата', () =>
              actions.togglePinMessage(message.id),
            )
          : item(Pin, 'Закрепить сообщение', 'Закрепить в шапке этого чата', () =>
              actions.togglePinMessage(message.id),
            ))}
      />
      {offer.addSticker && (
        <SheetItem
          {...item(Sticker, 'Добавить в мои стикеры', 'Сохранить стикер в свою коллекцию', () =>
            conversation.stickerOffer.show(message),
          )}
        />
      )}
      {offer.save && (
        <SheetItem
          {...item(
            Download,
            'Скачать файл / фото',
            (!isStickerMessage(message) && excerptFileName(message.fileName)) || 'Сохранить на устройство',
            () => attachments.downloadAttachment(message, 'menu'),
          )}
        />
      )}
      {offer.copy && <SheetItem {...item(Copy, 'Скопировать текст', undefined, () => actions.copyText(message))} />}
      {offer.delete && (
        <SheetItem danger {...item(Trash2, 'Удалить сообщение', 'Удалится у всех участников', remove)} />
      )}
    </Sheet>
  );
}
