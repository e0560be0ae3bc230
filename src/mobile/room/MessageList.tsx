/*
 * Shows the messages of a room, or a skeleton, a failure or an invitation to write while there are
 * none. `MessageList` decides between these from the list's store, and the scrolling log mounts
 * only once there is a message. Inside it, the conversation's `follow` holds the scrolling
 * element, while the gestures work on the content within. A gesture ends in a message id, which
 * either opens the screen's menu or becomes a reply in the composer.
 */
import { LockKeyhole, MessageCircle, Reply } from 'lucide-react';
import { memo } from 'react';
import { useStore } from 'zustand';
import { useEncryptionPromise } from '../../bots/rooms/useEncryptionPromise';
import type { Conversation } from '../../chat/conversation';
import { HistoryFailure, HistoryStatus } from '../../chat/ui/bars/HistoryStatus';
import { MessageRows } from '../../chat/ui/MessageRows';
import { Icon } from '../../widgets/kit/Icon';
import { Notice } from '../../widgets/kit/Notice';
import { Skeleton } from '../../widgets/kit/Skeleton';
import css from './MessageList.module.css';
import { MessageRow } from './MessageRow';
import { useRoomScreen } from './roomScreen';
import { moveBetweenRows } from './rowKeys';
import { useRowGestures } from './useRowGestures';

const OLDER_TEXTS = { idle: 'Загрузить ранние сообщения', loading: 'Загрузка…' };

/** The room's messages, or what stands there while there are none. */
export const MessageList = memo(function MessageList({ conversation }: { conversation: Conversation }) {
  const { list } = conversation;
  const phase = useStore(list.store, (state) => state.phase);
  // A boolean and not the messages themselves, so a message added to a filled list doesn't render
  // this component.
  const isEmpty = useStore(list.store, ({ messages }) => messages.length === 0);

  // Asked before the phase: once there are messages, loading older ones or failing to do so must
  // not replace them. `HistoryStatus` stands above the rows for that.
  if (!isEmpty) return <Messages conversation={conversation} />;
  if (phase === 'loading') return <LoadingMessages />;
  return (
    <div className={css.empty}>
      <div className={css.note}>
        {phase === 'failed' ? <HistoryFailure list={list} /> : <EmptyChat roomId={conversation.roomId} />}
      </div>
    </div>
  );
});

/**
 * One set of gesture handlers sits on the wrapper and serves all rows, so the rows themselves
 * carry none. The `sign` ref belongs to the reply icon, which is part of the same wrapper.
 */
function Messages({ conversation }: { conversation: Conversation }) {
  const { follow, composer } = conversation;
  const { openMenu } = useRoomScreen();
  const { list, sign, handlers } = useRowGestures({
    onMenu: openMenu,
    // The gesture knows just the id. The message may be gone by now, and then nothing happens.
    // `keepsEdit` is passed so that a swipe during an edit doesn't end it.
    onReply: (messageId) => {
      const message = conversation.list.find(messageId);
      if (message) composer.setReply(message, { keepsEdit: true });
    },
  });

  // `aria-live` is off because the role `log` would otherwise make screen readers announce added
  // content by themselves.
  return (
    <div
      ref={follow.attach}
      role="log"
      aria-live="off"
      aria-label="Сообщения"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys choose a message
      tabIndex={0}
      className={css.scroller}
      onKeyDown={moveBetweenRows}
    >
      <div ref={list} className={css.content} {...handlers}>
        <HistoryStatus list={conversation.list} olderTexts={OLDER_TEXTS} />
        <MessageRows conversation={conversation} Row={MessageRow} />
        <span ref={sign} className={css.reply} aria-hidden="true">
          <Icon of={Reply} size={20} />
        </span>
      </div>
    </div>
  );
}

/** Widths in percent and heights in px. */
const SKELETON_ROWS = [
  [64, 48],
  [54, 40],
  [74, 64],
  [60, 48],
  [48, 40],
  [68, 56],
] as const;

/**
 * The width doubles as the React key, so the widths in `SKELETON_ROWS` have to differ from each
 * other. Heights may repeat.
 */
function LoadingMessages() {
  return (
    <div className={css.skeleton} aria-busy="true" data-qel-messages-skeleton="true">
      {SKELETON_ROWS.map(([width, height]) => (
        <Skeleton key={width} width={`${width}%`} height={height} />
      ))}
    </div>
  );
}

function EmptyChat({ roomId }: { roomId: string }) {
  const promisesEncryption = useEncryptionPromise(roomId);
  // The notice about encryption takes the place of the usual invitation, so just one of them is
  // shown.
  if (promisesEncryption) {
    return (
      <Notice icon={LockKeyhole} title="Переписка защищена сквозным шифрованием">
        Сообщения и файлы шифруются на вашем телефоне. Сервер не имеет доступа к ключам и содержимому.
      </Notice>
    );
  }
  return (
    <Notice icon={MessageCircle} title="Сообщений пока нет">
      Напишите первое сообщение в этот чат
    </Notice>
  );
}
