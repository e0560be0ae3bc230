/*
 * Stacks the notices of an open room: lost connection, search, running uploads, pinned message and
 * a hint about gestures. `Banners` decides on the connection, the search and the pin, while the
 * uploads and the hint read their own state and draw nothing when they have nothing to say. Clicks
 * go back to the conversation, whose stores then change what is shown.
 */
import { Pin, Upload, X } from 'lucide-react';
import { useState } from 'react';
import { useStore } from 'zustand';
import type { Room } from '../../../../protocol/records';
import { haptic } from '../../../core/native/haptic';
import { OneLine } from '../../../widgets/format/OneLine';
import { Icon } from '../../../widgets/kit/Icon';
import { IconButton } from '../../../widgets/kit/IconButton';
import { ProgressBar } from '../../../widgets/kit/ProgressBar';
import { useSession, useSessionState } from '../../../widgets/session/SessionProvider';
import type { Conversation } from '../../conversation';
import { describePinnedMessage } from '../../quote';
import { formatTransferBytes } from '../../writing/transferQueue';
import { usePinnedMessage } from '../usePinnedMessage';
import css from './Banners.module.css';
import { SearchBar } from './SearchBar';

/** The states of the room, under its header. */
export function Banners({ room, conversation }: { room: Room; conversation: Conversation }) {
  const isConnected = useSessionState(({ connected }) => connected);
  // Selects the flag alone, so a change of the query doesn't draw all the banners again.
  const isSearching = useStore(conversation.search.store, ({ isOpen }) => isOpen);
  return (
    <>
      {!isConnected && (
        <div role="status" className={css.warning}>
          Переподключение к серверу…
        </div>
      )}
      {isSearching && <SearchBar search={conversation.search} />}
      <Uploads uploads={conversation.uploads} />
      {room.pinnedMessageId && <PinnedBanner messageId={room.pinnedMessageId} conversation={conversation} />}
      <GestureHint />
    </>
  );
}

/**
 * Subscribes to the transfers here and not in `Banners`, so progress redraws this list without its
 * neighbours. The text shows a rounded percentage, 49.6 as 50%, while the bar gets the exact one.
 */
function Uploads({ uploads }: Pick<Conversation, 'uploads'>) {
  const transfers = useStore(uploads.store);
  if (transfers.length === 0) return null;
  return (
    <ul className={css.uploads}>
      {transfers.map(({ id, label, progress }) => (
        <li key={id} className={css.banner}>
          <Icon of={Upload} size={20} />
          <div className={css.upload}>
            <b>
              <OneLine text={label} />
            </b>
            <span>
              {formatTransferBytes(progress)} • {Math.round(progress.percent)}%
            </span>
            <ProgressBar percent={progress.percent} label={label} />
          </div>
          <IconButton
            icon={X}
            label="Отменить загрузку"
            onClick={() => {
              haptic();
              uploads.cancel(id);
            }}
          />
        </li>
      ))}
    </ul>
  );
}

/**
 * The jump needs only the id from the room; the message itself is looked up separately, for the
 * text. The unpin button is disabled while `isPinBusy` is set, so a second click can't start
 * another request.
 */
function PinnedBanner({ messageId, conversation }: { messageId: string; conversation: Conversation }) {
  const { actions, follow } = conversation;
  const message = usePinnedMessage(conversation);
  const isBusy = useStore(actions.store, ({ isPinBusy }) => isPinBusy);
  return (
    <div className={css.banner} data-qel-m-pinned-banner="true">
      <Icon of={Pin} size={20} />
      <button type="button" className={css.text} onClick={() => follow.jumpTo(messageId, 'pin')}>
        <b>Закреплённое сообщение</b>
        <span>
          <OneLine text={describePinnedMessage(message)} />
        </span>
      </button>
      <IconButton
        icon={X}
        label="Открепить сообщение"
        disabled={isBusy}
        data-qel-m-unpin-btn="true"
        onClick={() => {
          haptic();
          void actions.unpin();
        }}
      />
    </div>
  );
}

/**
 * Key of the stored mark. Under another key the hint would come back for everyone who has closed
 * it.
 */
const HINT_SEEN = 'qel_m_chat_gesture_hint_seen';

/** Once for each device. */
function GestureHint() {
  const { storage } = useSession().surroundings;
  const [isSeen, setSeen] = useState(() => {
    try {
      return storage.getItem(HINT_SEEN) === '1';
    } catch {
      // Where storage can't be read, the hint counts as seen. Otherwise it would return on every
      // visit, as closing it might not be remembered.
      return true;
    }
  });
  if (isSeen) return null;

  const hide = () => {
    haptic();
    // Hides the hint before writing, so it goes away even when storage refuses the write.
    setSeen(true);
    try {
      storage.setItem(HINT_SEEN, '1');
    } catch {
      // It will show once more.
    }
  };
  return (
    <div className={css.banner} data-qel-m-gesture-hint="true">
      <span className={css.hint}>
        <span>Свайп по сообщению — ответить</span>
        <i>•</i>
        <span>Удержание — меню действий</span>
      </span>
      <IconButton icon={X} label="Скрыть подсказку" data-qel-m-gesture-hint-close="true" onClick={hide} />
    </div>
  );
}
