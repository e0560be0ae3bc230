/*
 * Shows one bot of a room, with the controls to pause, edit and delete it, to reset its memory and
 * to hand it the room key. The actions go through `roomBots`, whose store also tells whether this
 * bot is busy. Whether the card shows the details or the form is decided by the parent through
 * `isEdited`; the card itself remembers only that a deletion awaits confirmation. After a
 * successful save, pause or deletion it calls `onChanged`.
 */
import { Eraser, KeyRound, Pause, Pencil, Play, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { useStore } from 'zustand';
import type { RoomBot } from '../../../protocol/bots/roomBot';
import { capMarks, excerpt } from '../../core/tools/excerpt';
import { OneLine } from '../../widgets/format/OneLine';
import { Button } from '../../widgets/kit/Button';
import { Card } from '../../widgets/kit/Card';
import { IconButton } from '../../widgets/kit/IconButton';
import { Tag } from '../../widgets/kit/Tag';
import { useFocusAfter } from '../../widgets/panels/useFocusAfter';
import css from './BotCard.module.css';
import { describeBotStatus } from './botStatus';
import { PersonaForm } from './PersonaForm';
import { INITIATIVE_OPTIONS } from './persona';
import { NEW_BOT, type RoomBots } from './roomBots';

interface BotCardProps {
  bot: RoomBot;
  roomBots: RoomBots;
  /**
   * Without it the card is read-only: neither the icon buttons nor the actions below are rendered.
   */
  canManage: boolean;
  /**
   * Held by the parent. While it is true, the form replaces the details and the card's other
   * buttons are hidden.
   */
  isEdited: boolean;
  onEdit: () => void;
  /**
   * Called on cancel, and after a save only if it succeeded.
   */
  onEditEnd: () => void;
  /**
   * Called after a save, a pause toggle or a deletion that succeeded, never after a failed one.
   */
  onChanged: () => void;
}

export function BotCard({ bot, roomBots, canManage, isEdited, onEdit, onEditEnd, onChanged }: BotCardProps) {
  const service = useStore(roomBots.store, (state) => state.service);
  // While a bot is being added, the one without a key may be that very bot.
  const isBusy = useStore(
    roomBots.store,
    ({ busy }) => busy.includes(bot.id) || (!bot.hasRoomKey && busy.includes(NEW_BOT)),
  );
  // Guards the deletion: the first click only asks, and `remove` runs from the second button.
  const [isConfirming, setConfirming] = useState(false);
  // The heading has `tabIndex={-1}`, so a script can focus it though the Tab key skips it. The
  // form's buttons vanish when editing ends, and focus needs a place to go.
  const title = useFocusAfter<HTMLHeadingElement>(isEdited);
  const status = describeBotStatus(bot, service);

  const cancelEdit = () => {
    // The draft lives in `roomBots`, not in the form, so unmounting the form would not remove it.
    // Without this call the abandoned text could still be there at the next edit.
    roomBots.discardDraft(bot.id);
    onEditEnd();
  };
  const save = async () => {
    // A failed save leaves the form open with its draft, so nothing typed is lost.
    if (!(await roomBots.saveRoomBotEdit(bot))) return;
    onEditEnd();
    onChanged();
  };
  const togglePause = async () => {
    if (await roomBots.toggleRoomBotPause(bot)) onChanged();
  };
  // After a failure the question stays open, and the deletion can be tried again.
  const remove = async () => {
    if (await roomBots.deleteRoomBot(bot)) onChanged();
  };

  // The keys 'no' and 'yes' make React mount new buttons when the question appears. Without them,
  // the second child of the row, the delete button just clicked, would be reused as «Нет», and
  // `autoFocus`, which acts on mounting, would not run. Names and other free text stand in
  // `<bdi>`, so that right-to-left writing does not reorder the words around it.
  return (
    <Card className={css.card} data-qel-room-bot-card={bot.id}>
      <header className={css.head}>
        <div className={css.identity}>
          <h3 ref={title} tabIndex={-1}>
            <OneLine text={bot.name} />
          </h3>
          <Tag>BOT</Tag>
          {bot.personaMode === 'character' && (
            <span className={css.badge} data-qel-bot-character-badge={bot.id}>
              <Tag>Персонаж</Tag>
            </span>
          )}
          <span className={css.status} data-tone={status.tone}>
            {status.text}
          </span>
          <p>
            <OneLine text={`@${bot.username}`} />
          </p>
        </div>
        {canManage && !isEdited && (
          <>
            <IconButton
              icon={bot.enabled ? Pause : Play}
              label={bot.enabled ? 'Поставить на паузу' : 'Включить'}
              disabled={isBusy}
              onClick={togglePause}
            />
            <IconButton
              icon={Pencil}
              label="Изменить имя, роль, характер и инициативность"
              disabled={isBusy}
              onClick={onEdit}
            />
          </>
        )}
      </header>

      {isEdited ? (
        <PersonaForm roomBots={roomBots} botId={bot.id} onSubmit={save} onCancel={cancelEdit} />
      ) : (
        <Details bot={bot} />
      )}

      {canManage && !isEdited && (
        <div className={css.actions}>
          {!bot.hasRoomKey && (
            <Button
              look="primary"
              icon={KeyRound}
              className={css.key}
              disabled={isBusy}
              onClick={() => roomBots.giveRoomKeyToBot(bot)}
            >
              Передать E2EE-ключ группы боту
            </Button>
          )}
          {isConfirming ? (
            <>
              <span className={css.question}>
                Удалить «<bdi>{excerpt(bot.name)}</bdi>» и его память?
              </span>
              <Button key="no" size="small" autoFocus onClick={() => setConfirming(false)}>
                Нет
              </Button>
              <Button key="yes" size="small" look="danger" busy={isBusy} onClick={remove}>
                Удалить
              </Button>
            </>
          ) : (
            <>
              <Button size="small" icon={Eraser} disabled={isBusy} onClick={() => roomBots.clearRoomBotMemory(bot)}>
                Сбросить память
              </Button>
              <Button size="small" look="danger" icon={Trash2} disabled={isBusy} onClick={() => setConfirming(true)}>
                Удалить
              </Button>
            </>
          )}
        </div>
      )}
    </Card>
  );
}

/**
 * Leaves out lines that have nothing to say. The source and the profile appear only in character
 * mode, even if the bot still has them from before, while `traits` appear in both modes under
 * different labels.
 */
function Details({ bot }: { bot: RoomBot }) {
  const { characterSource, characterCard, traits, currentTopic, totalObserved } = bot;
  const isCharacter = bot.personaMode === 'character';
  // The message count is shown if there is a topic or a count above zero: a bot with a topic and 0
  // messages gets the line, one with neither does not. An initiative missing from the options
  // leaves its label blank.
  return (
    <div className={css.details}>
      <p>
        Режим: <bdi>{INITIATIVE_OPTIONS.find(({ value }) => value === bot.initiative)?.label}</bdi>
        {isCharacter && characterSource && (
          <>
            {' • Из: '}
            <bdi>{capMarks(characterSource)}</bdi>
          </>
        )}
      </p>
      {isCharacter && characterCard && (
        <p>
          Профиль персонажа: <bdi className={css.profile}>{capMarks(characterCard)}</bdi>
        </p>
      )}
      {traits && (
        <p>
          {isCharacter ? 'Уточнения: ' : 'Характер: '}
          <bdi>{capMarks(traits)}</bdi>
        </p>
      )}
      {currentTopic && (
        <p>
          Тема в контексте: <bdi>{excerpt(currentTopic)}</bdi>
        </p>
      )}
      {(currentTopic || totalObserved > 0) && (
        <p>
          Сообщений в памяти чата: <bdi>{totalObserved}</bdi>
        </p>
      )}
    </div>
  );
}
