import { ArrowDown, LockKeyhole, MessageCircle, Reply } from 'lucide-react';
import { memo } from 'react';
import { useStore } from 'zustand';
import type { Conversation } from '../../chat/conversation';
import { MessageRows } from '../../chat/ui/MessageRows';
import { haptic } from '../../core/native/haptic';
import { type NounForms, pluralForm } from '../../widgets/format/plural';
import { Bone } from '../../widgets/kit/Bone';
import { Button } from '../../widgets/kit/Button';
import { Count } from '../../widgets/kit/Count';
import { ErrorLine } from '../../widgets/kit/ErrorLine';
import { Icon } from '../../widgets/kit/Icon';
import { Notice } from '../../widgets/kit/Notice';
import { Spinner } from '../../widgets/kit/Spinner';
import { useSessionState } from '../../widgets/session/SessionProvider';
import css from './MessageList.module.css';
import { MessageRow } from './MessageRow';
import { useRoomScreen } from './roomScreen';
import { moveBetweenRows } from './rowKeys';
import { useRowGestures } from './useRowGestures';

/** The room's messages, or what stands there while there are none. */
export const MessageList = memo(function MessageList({ conversation }: { conversation: Conversation }) {
  const { list } = conversation;
  const phase = useStore(list.store, (state) => state.phase);
  const isEmpty = useStore(list.store, ({ messages }) => messages.length === 0);

  if (!isEmpty) return <Messages conversation={conversation} />;
  if (phase === 'loading') return <Bones />;
  return (
    <div className={css.empty}>
      <div className={css.words}>
        {phase === 'failed' ? <LoadFailure conversation={conversation} /> : <NothingYet />}
      </div>
    </div>
  );
});

function LoadFailure({ conversation }: { conversation: Conversation }) {
  return <ErrorLine onRetry={conversation.list.retry}>Не удалось загрузить сообщения</ErrorLine>;
}

/** Above live messages that arrived before any page did: they must not pass for the whole history. */
function MissingHistory({ conversation }: { conversation: Conversation }) {
  const phase = useStore(conversation.list.store, (state) => state.phase);
  if (phase === 'ready') return null;
  return (
    <div className={css.missing}>
      {phase === 'failed' ? <LoadFailure conversation={conversation} /> : <Spinner label="Загрузка…" />}
    </div>
  );
}

function Messages({ conversation }: { conversation: Conversation }) {
  const { follow, composer } = conversation;
  const hasMore = useStore(conversation.list.store, (state) => state.hasMore);
  const isLoadingOlder = useStore(conversation.list.store, (state) => state.isLoadingOlder);
  const { openMenu } = useRoomScreen();
  const { list, sign, handlers } = useRowGestures({
    onMenu: openMenu,
    onReply: (messageId) => {
      const message = conversation.list.find(messageId);
      if (message) composer.reply(message, { keepsEdit: true });
    },
  });

  return (
    <div
      ref={follow.attach}
      role="log"
      aria-label="Сообщения"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys choose a message
      tabIndex={0}
      className={css.scroller}
      onKeyDown={moveBetweenRows}
    >
      <div ref={list} className={css.content} {...handlers}>
        <MissingHistory conversation={conversation} />
        {hasMore && (
          <Button
            size="small"
            className={css.older}
            busy={isLoadingOlder}
            data-qel-load-older="true"
            onClick={() => void conversation.list.loadOlder()}
          >
            {isLoadingOlder ? 'Загрузка…' : 'Загрузить ранние сообщения'}
          </Button>
        )}
        <MessageRows conversation={conversation} Row={MessageRow} />
        <span ref={sign} className={css.reply} aria-hidden="true">
          <Icon of={Reply} size={20} />
        </span>
      </div>
    </div>
  );
}

const NEW: NounForms = ['новое', 'новых', 'новых'];

/** Back to the newest message, with the number of those that came meanwhile. */
export function JumpDown({ follow }: Pick<Conversation, 'follow'>) {
  const { isAway, unseen } = useStore(follow.store);
  if (!isAway) return null;
  return (
    <button
      type="button"
      className={css.down}
      aria-label="Прокрутить вниз"
      title="Вниз"
      onClick={() => {
        haptic();
        follow.scrollToEnd();
      }}
    >
      <Icon of={ArrowDown} size={20} />
      <Count value={unseen} label={pluralForm(unseen, NEW)} />
    </button>
  );
}

/** Widths in percent and heights in px. */
const BONES = [
  [64, 48],
  [54, 40],
  [74, 64],
  [60, 48],
  [48, 40],
  [68, 56],
] as const;

function Bones() {
  return (
    <div className={css.bones} aria-busy="true" data-qel-messages-skeleton="true">
      {BONES.map(([width, height]) => (
        <Bone key={width} width={`${width}%`} height={height} />
      ))}
    </div>
  );
}

function NothingYet() {
  const isDev = useSessionState(({ user }) => user?.isDev);
  if (isDev) {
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
