/*
 * Draws the dialog in which the receivers of a message are ticked, and sends it to them through
 * `onForwardMany`. The chats pass through stages: the order of the first render, then those that
 * suit the message, then the search. Receivers are taken before the search, so a hidden row keeps
 * its tick and still gets its copy. `useAction` supplies the busy flag and the error text, and its
 * outcome decides whether the dialog closes.
 */
import { ChartNoAxesColumn, type LucideIcon, Mic, Paperclip, Search, Sparkles, Video } from 'lucide-react';
import { useState } from 'react';
import type { Message, Room } from '../../../../protocol/records';
import { Failure } from '../../../core/failure';
import { type MessageKind, messageKind } from '../../../core/session/messageKind';
import { arrangeAs } from '../../../core/tools/arrangeAs';
import { excerpt } from '../../../core/tools/excerpt';
import { RoomAvatar } from '../../avatar/RoomAvatar';
import { TextField } from '../../fields/TextField';
import { Tick } from '../../fields/Tick';
import { OneLine } from '../../format/OneLine';
import { Button } from '../../kit/Button';
import { classes } from '../../kit/classes';
import { EmojiIcon } from '../../kit/EmojiIcon';
import { ErrorLine } from '../../kit/ErrorLine';
import { Icon } from '../../kit/Icon';
import { PrimaryBtn } from '../../kit/PrimaryBtn';
import { useAction } from '../../notices/useAction';
import { Sheet } from '../../panels/Sheet';
import { describeRoom, getMessageTypeLabel, nameRoom, nameSender } from './describe';
import css from './ForwardModal.module.css';
import { type ForwardResult, findTargets, searchRooms } from './targets';

interface ForwardModalProps {
  message: Message;
  rooms: readonly Room[];
  /**
   * Only changes the description of a row to «Этот чат»; the current chat can be chosen like the
   * others. With null, no row is described so.
   */
  currentRoomId: string | null;
  onClose: () => void;
  /** The dialog closes when every chat has its copy, and else says which ones haven't. */
  onForwardMany: (rooms: Room[]) => Promise<ForwardResult>;
}

/** Chooses the chats that get a copy of a message. */
export function ForwardModal({ message, rooms, currentRoomId, onClose, onForwardMany }: ForwardModalProps) {
  const [query, setQuery] = useState('');
  // Holds ids rather than rooms, so a tick outlives a list that arrives with new room objects.
  const [chosen, setChosen] = useState<ReadonlySet<string>>(new Set());
  const { busy, error, attempt } = useAction('inline');
  // Every new message moves its chat to the top. Here, that would take a row away from under a click.
  const [order] = useState(() => rooms.map(({ id }) => id));
  // Only the order is frozen. The rooms themselves are the current ones, so new names show,
  // deleted chats vanish and new chats come last.
  const targets = findTargets(message, arrangeAs(order, rooms));
  // Narrows the rows alone; the count on the button doesn't depend on the query.
  const found = searchRooms(targets, query);
  // A chosen chat may be gone meanwhile.
  const receivers = targets.filter((room) => chosen.has(room.id));

  const toggle = (roomId: string) => {
    // A copy, because React would take the same set, changed in place, for no change and skip the
    // render.
    const next = new Set(chosen);
    // `delete` tells whether the id was there, so one call both unticks a chat and finds out
    // whether to tick it instead.
    if (!next.delete(roomId)) next.add(roomId);
    setChosen(next);
  };

  const forward = async () => {
    // The promise also resolves when some chats were missed; `failure` is what tells the cases
    // apart. Rows are disabled while busy, so the choice can't be changed by hand before `missed`
    // replaces it. With three receivers and one missed, the button then offers (1).
    const { missed, failure } = await onForwardMany(receivers);
    if (failure) {
      // Only the missed chats stay chosen, so that a retry sends no second copy to the others.
      setChosen(new Set(missed.map((room) => room.id)));
      // Turns a reported failure into a rejection, without which `attempt` would count the action
      // as done and the dialog would close.
      throw new Failure(failure);
    }
  };
  const forwardAndClose = async () => {
    // Closes only after success. After a failure the dialog stays, with the error above the list
    // and the missed chats ready for a retry.
    if (await attempt(forward, 'Не удалось переслать сообщение')) onClose();
  };

  return (
    <Sheet
      open
      onClose={onClose}
      title="Переслать сообщение"
      busy={busy}
      className={css.dialog}
      foot={
        <>
          <Button size="large" disabled={busy} onClick={onClose}>
            Отмена
          </Button>
          <PrimaryBtn
            size="large"
            busy={busy}
            disabled={receivers.length === 0}
            data-qel-forward-submit="true"
            onClick={forwardAndClose}
          >
            {busy ? 'Пересылка…' : `Переслать (${receivers.length})`}
          </PrimaryBtn>
        </>
      }
    >
      <div className={css.top}>
        {error && <ErrorLine>{error}</ErrorLine>}
        <Preview message={message} />
        <TextField
          value={query}
          data-qel-stored={query}
          onChange={setQuery}
          placeholder="Поиск чата..."
          aria-label="Поиск чата"
          prefix={<Icon of={Search} size={20} />}
        />
      </div>
      {found.map((room) => (
        // biome-ignore lint/a11y/useSemanticElements: the whole row is the check box
        <button
          key={room.id}
          type="button"
          role="checkbox"
          aria-checked={chosen.has(room.id)}
          className={css.room}
          disabled={busy}
          onClick={() => toggle(room.id)}
        >
          <RoomAvatar room={room} size={44} />
          <span className={css.name}>
            <OneLine text={nameRoom(room)} />
          </span>
          <span className={css.kind}>{describeRoom(room, currentRoomId)}</span>
          <Tick checked={chosen.has(room.id)} />
        </button>
      ))}
      {found.length === 0 && (
        <p className={css.nothing}>
          {message.type === 'poll'
            ? 'Нет доступных групп и каналов (опросы нельзя пересылать в ЛС)'
            : 'Чаты не найдены'}
        </p>
      )}
    </Sheet>
  );
}

/**
 * What a preview is drawn from. Without an icon the sign isn't drawn either. The component below
 * can share the name, as TypeScript keeps types and values apart.
 */
type Preview = [sign: string, icon: LucideIcon | null, text: string];

/**
 * `satisfies` makes the compiler demand an entry for each kind of message, so a new kind can't be
 * left without a preview.
 */
const PREVIEWS = {
  text: ({ text }) => ['', null, text],
  system: ({ text }) => ['', null, text],
  // A poll without its data falls back to the message's text. An empty question doesn't, since
  // `??` replaces only null and undefined.
  poll: ({ text, pollData }) => ['📊 ', ChartNoAxesColumn, `Опрос: ${pollData?.question ?? text}`],
  file: ({ fileName }) => ['📎 ', Paperclip, `Файл: ${fileName}`],
  voice: () => ['🎤 ', Mic, 'Голосовое сообщение'],
  video_note: () => ['📹 ', Video, 'Видео-кружочек'],
  sticker: () => ['✨ ', Sparkles, 'Стикер'],
} satisfies Record<MessageKind, (message: Message) => Preview>;

/**
 * Shows the sender, the type and a line of content. A file name goes uncut to `OneLine`, which is
 * told that it is one, while other text is shortened by `excerpt`. The `bdi` keeps text written
 * from right to left from disturbing what stands around it.
 */
function Preview({ message }: { message: Message }) {
  const kind = messageKind(message);
  const [sign, icon, text] = PREVIEWS[kind](message);
  const isFile = kind === 'file';
  return (
    <div className={css.preview}>
      <b>{nameSender(message)}</b>
      <small>{getMessageTypeLabel(message)}</small>
      <span className={classes(isFile && css.file)}>
        {icon && <EmojiIcon text={sign} icon={icon} />}
        {isFile ? <OneLine isFileName text={text} /> : <bdi>{excerpt(text)}</bdi>}
      </span>
    </div>
  );
}
