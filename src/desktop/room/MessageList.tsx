/*
 * Shows a room's messages, or a skeleton, a failure or an invitation to write while there are
 * none. The choice depends on the store's message count and phase. Once there are messages, a
 * scrolling log is built whose rows get their shared values through ListContext. The
 * conversation's follow object is attached to the scroller and also serves the jump button, while
 * useRowKeys supplies the keyboard handling.
 */
import { MessageCircle } from 'lucide-react';
import { useLayoutEffect, useMemo, useRef, useState } from 'react';
import { useStore } from 'zustand';
import type { Message, Room } from '../../../protocol/records';
import type { Conversation } from '../../chat/conversation';
import { HistoryFailure, HistoryStatus } from '../../chat/ui/bars/HistoryStatus';
import { JumpButton } from '../../chat/ui/bars/JumpButton';
import { MessageRows } from '../../chat/ui/MessageRows';
import { Notice } from '../../widgets/kit/Notice';
import { Skeleton } from '../../widgets/kit/Skeleton';
import css from './MessageList.module.css';
import { createActiveRows, ListContext } from './rows/listContext';
import { MessageRow } from './rows/MessageRow';
import { useRowKeys } from './rows/useRowKeys';

const OLDER_TEXTS = { idle: 'Загрузить более ранние сообщения', loading: 'Загрузка ранних сообщений...' };

interface MessageListProps {
  room: Room;
  conversation: Conversation;
  onForward(message: Message): void;
}

/** The room's messages, or what stands there while there are none. */
export function MessageList({ room, conversation, onForward }: MessageListProps) {
  const { list } = conversation;
  const phase = useStore(list.store, (state) => state.phase);
  // Selecting a boolean instead of the array spares renders: going from 5 messages to 6 gives
  // false both times, so this component is not rendered again for it.
  const isEmpty = useStore(list.store, ({ messages }) => messages.length === 0);
  const isDirect = room.type === 'dm';

  // Messages take precedence over the phase, so loading or failing does not remove rows that are
  // already there. The key gives another room a fresh Messages with its own active rows.
  if (!isEmpty) return <Messages key={room.id} conversation={conversation} isDirect={isDirect} onForward={onForward} />;
  // Must come before the notice below, which would otherwise say that there are no messages while
  // they are still loading.
  if (phase === 'loading') return <LoadingMessages />;
  return (
    <div className={css.empty}>
      <div className={css.note}>
        {phase === 'failed' ? (
          <HistoryFailure list={list} />
        ) : (
          <Notice icon={MessageCircle} title="Сообщений пока нет. Напишите первым!">
            {!isDirect && room.type !== 'saved' && 'Пригласите друзей в беседу через настройки группы сверху'}
          </Notice>
        )}
      </div>
    </div>
  );
}

function Messages({ conversation, isDirect, onForward }: Omit<MessageListProps, 'room'> & { isDirect: boolean }) {
  const { follow, list } = conversation;
  // The initialiser runs once per mount, so the rows share one lasting object and the context
  // below stays stable.
  const [active] = useState(createActiveRows);
  const keys = useRowKeys();
  // A new function from the parent must not render every row again.
  const latestForward = useRef(onForward);
  // Has no dependency list, so it runs after every render and the ref holds the latest callback.
  useLayoutEffect(() => {
    latestForward.current = onForward;
  });
  // A new context object would render every consumer again. The forward function reads the ref
  // only when called, so onForward need not be a dependency.
  const context = useMemo(
    () => ({ isDirect, active, forward: (message: Message) => latestForward.current(message) }),
    [isDirect, active],
  );

  // The log role implies polite live announcements; aria-live="off" keeps added rows from being
  // read out through it.
  return (
    <ListContext value={context}>
      <span {...keys.before} />
      <div
        ref={follow.attach}
        role="log"
        aria-live="off"
        aria-label="Сообщения"
        tabIndex={-1}
        className={css.scroller}
        onKeyDown={keys.onKeyDown}
      >
        <div ref={keys.content} className={css.content}>
          <HistoryStatus list={list} olderTexts={OLDER_TEXTS} />
          <MessageRows conversation={conversation} Row={MessageRow} />
        </div>
      </div>
      <span {...keys.after} />
      <div className={css.foot}>
        <JumpButton follow={follow} />
      </div>
    </ListContext>
  );
}

/** Widths and heights in px; every second one is outgoing. */
const SKELETON_ROWS = [
  [360, 56],
  [220, 36],
  [420, 76],
  [260, 36],
  [320, 56],
] as const;

/**
 * Indexes 0, 2 and 4 get a round 36px placeholder beside the bubble, and 1 and 3 do not. The width
 * doubles as the React key, so no two rows of the table may have the same width.
 */
function LoadingMessages() {
  return (
    <div
      role="status"
      className={css.skeleton}
      aria-busy="true"
      aria-label="Загрузка сообщений"
      data-qel-messages-skeleton="true"
    >
      {SKELETON_ROWS.map(([width, height], index) => (
        <div key={width}>
          {index % 2 === 0 && <Skeleton width={36} height={36} round />}
          <Skeleton width={width} height={height} />
        </div>
      ))}
    </div>
  );
}
