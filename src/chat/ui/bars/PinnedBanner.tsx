/*
 * Draws the pinned message of the conversation's room with a button that jumps to it and one that
 * unpins it. The id comes from the room and decides whether anything is shown, while the message,
 * looked up separately, only supplies the text.
 */
import { Pin, X } from 'lucide-react';
import { useStore } from 'zustand';
import { haptic } from '../../../core/native/haptic';
import { useRoom } from '../../../rooms/useRoom';
import { OneLine } from '../../../widgets/format/OneLine';
import { Icon } from '../../../widgets/kit/Icon';
import { IconButton } from '../../../widgets/kit/IconButton';
import type { Conversation } from '../../conversation';
import { describePinnedMessage } from '../../quote';
import css from './Banner.module.css';
import { usePinnedMessage } from './usePinnedMessage';

interface PinnedBannerProps {
  conversation: Conversation;
  /**
   * Names of the data attributes put on the banner and its unpin button. They are spread as
   * objects below, because JSX takes no computed attribute name.
   */
  marker: `data-qel-${string}`;
  unpinMarker: `data-qel-${string}`;
}

/** The room's pinned message; nothing while it has none. */
export function PinnedBanner({ conversation, marker, unpinMarker }: PinnedBannerProps) {
  const { roomId, actions, follow } = conversation;
  const messageId = useRoom(roomId)?.pinnedMessageId;
  const message = usePinnedMessage(conversation);
  const isBusy = useStore(actions.store, ({ isPinBusy }) => isPinBusy);
  // Has to stay below the hooks: React needs the same hooks in the same order on every render,
  // with or without a pin.
  if (!messageId) return null;

  const unpin = () => {
    haptic();
    void actions.unpinPinnedMessage();
  };

  return (
    <div {...{ [marker]: 'true' }} className={css.banner}>
      <Icon of={Pin} size={20} />
      <button type="button" className={css.text} onClick={() => follow.jumpToMessage(messageId, 'pin')}>
        <b className="qel-one-line">Закреплённое сообщение</b>
        <span className="qel-one-line">
          <OneLine
            text={describePinnedMessage(message)}
            isFileName={message?.type === 'file' && !message.text.trim()}
          />
        </span>
      </button>
      <IconButton
        {...{ [unpinMarker]: 'true' }}
        icon={X}
        label="Открепить сообщение"
        disabled={isBusy}
        onClick={unpin}
      />
    </div>
  );
}
