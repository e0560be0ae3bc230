/*
 * Draws the bots of a room, the form for a new one and the state of the service, from the store
 * that useRoomBots gives. The component itself holds just which forms are open; drafts, errors and
 * running actions live in the store. An action resolves to a boolean and has already reported its
 * own failure, so the panel closes the add form and calls onBotsChanged after a true and does
 * nothing after a false.
 */
import { Bot, Mic, Plus, X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { Button } from '../../widgets/kit/Button';
import { Card } from '../../widgets/kit/Card';
import { ErrorLine } from '../../widgets/kit/ErrorLine';
import { Icon } from '../../widgets/kit/Icon';
import { IconButton } from '../../widgets/kit/IconButton';
import { Spinner } from '../../widgets/kit/Spinner';
import { Tag } from '../../widgets/kit/Tag';
import { useFocusAfter } from '../../widgets/panels/useFocusAfter';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { BotCard } from './BotCard';
import { PersonaForm } from './PersonaForm';
import css from './RoomBotSettingsPanel.module.css';
import { NEW_BOT } from './roomBots';
import { useRoomBots } from './useRoomBots';
import { Warning } from './Warning';

export interface RoomBotSettingsPanelProps {
  roomId: string;
  /**
   * Turning false while the panel is open also closes an open editor, because isEdited needs it.
   */
  canManageGroup: boolean;
  /** A bot was added, paused, resumed, edited or deleted. */
  onBotsChanged: () => void;
}

/** The room's AI bots: everybody sees them, a manager adds and changes them. */
export default function RoomBotSettingsPanel({ roomId, canManageGroup, onBotsChanged }: RoomBotSettingsPanelProps) {
  const roomBots = useRoomBots(roomId);
  const { bots, service, maxBotsForUser, loadError, error, busy } = useStore(roomBots.store);
  // Without a user this is false, so the ordinary limit and the ordinary texts apply.
  const isDeveloper = useSessionState(({ user }) => user?.isDev ?? false);
  const [isAdding, setAdding] = useState(false);
  // One id, so at most one editor is open. onEditEnd resets it only if it still names the same
  // bot: a save of bot A that ends late leaves the editor of bot B open.
  const [editedId, setEditedId] = useState<string | null>(null);
  // The error stands in the store, not in the panel, so one left by an earlier action would greet
  // whoever opens the panel next.
  useEffect(() => roomBots.clearError(), [roomBots]);

  // With a maximum of 1, an empty list gives 0 >= 1, so adding is possible; one bot gives 1 >= 1
  // and the button goes. For a developer the count doesn't matter.
  const isLimitReached = !isDeveloper && bots.length >= maxBotsForUser;
  const canAdd = canManageGroup && !isLimitReached;
  // A new bot is listed before it has its key: its form stays until the hand-over is done.
  const showsAddForm = isAdding && (canAdd || busy.includes(NEW_BOT));
  // The heading carries this ref and tabIndex -1: code can focus it, while the Tab key passes it
  // by.
  const title = useFocusAfter<HTMLHeadingElement>(showsAddForm);

  const openAddForm = () => {
    roomBots.clearError();
    setAdding(true);
  };
  // Hides the form and leaves the draft under NEW_BOT alone.
  const closeAddForm = () => setAdding(false);
  const addBot = async () => {
    // False means a failure or a submission that is already running. In both cases the form has to
    // stay, since its draft is still needed.
    if (!(await roomBots.submitNewRoomBot())) return;
    closeAddForm();
    onBotsChanged();
  };

  return (
    <section className={css.panel} aria-label="AI-бот в группе">
      <header className={css.head}>
        <span className={css.picture}>
          <Icon of={Bot} />
        </span>
        <div>
          <h3 ref={title} tabIndex={-1}>
            AI-бот в группе <Tag>{isDeveloper ? `${bots.length} шт.` : `${bots.length} / 1`}</Tag>
          </h3>
          <p>
            Знает только этот чат • слушает голосовые <Icon of={Mic} size={12} />
          </p>
        </div>
      </header>
      {canAdd && !isAdding && (
        <Button icon={Plus} data-qel-add-room-bot="true" onClick={openAddForm}>
          Добавить бота
        </Button>
      )}
      {service === 'notConfigured' && (
        <Warning data-qel-bot-unconfigured-banner="true">
          {isDeveloper
            ? 'Ключ AI-провайдера ещё не настроен (Панель Разработчика → AI Бот). Бота можно добавить сейчас, а отвечать он начнёт сразу после ввода ключа.'
            : 'Функция ИИ-бота сейчас отключена администратором сервера'}
        </Warning>
      )}
      {loadError && <ErrorLine onRetry={roomBots.loadRoomBots}>{loadError}</ErrorLine>}
      {error && (
        <div role="alert" className={css.error}>
          <span>{error}</span>
          <IconButton size="small" icon={X} label="Скрыть ошибку" onClick={roomBots.clearError} />
        </div>
      )}
      {showsAddForm && (
        <Card className={css.newBot}>
          <header>
            <h3>Новый AI-участник для этой беседы</h3>
            <IconButton size="small" icon={X} label="Закрыть форму" onClick={closeAddForm} />
          </header>
          <PersonaForm roomBots={roomBots} botId={NEW_BOT} onSubmit={addBot} onCancel={closeAddForm} />
        </Card>
      )}
      {service === 'pending' && !loadError && (
        <p role="status" className={css.loading}>
          <Spinner size={16} />
          Загрузка бота...
        </p>
      )}
      {service !== 'pending' && bots.length === 0 && !showsAddForm && (
        <p className={css.remark}>
          {canAdd
            ? 'В этой группе пока нет AI-бота. Нажмите «Добавить бота», задайте ему имя и при желании характер — он вольётся в диалог как обычный участник.'
            : 'В этой группе пока нет AI-бота.'}
        </p>
      )}
      {bots.map((bot) => (
        <BotCard
          key={bot.id}
          bot={bot}
          roomBots={roomBots}
          canManage={canManageGroup}
          isEdited={canManageGroup && bot.id === editedId}
          onEdit={() => setEditedId(bot.id)}
          onEditEnd={() => setEditedId((id) => (id === bot.id ? null : id))}
          onChanged={onBotsChanged}
        />
      ))}
      {isLimitReached && bots.length > 0 && (
        <p className={css.remark}>Достигнут лимит для обычных пользователей: максимум 1 AI-бот на группу.</p>
      )}
    </section>
  );
}
