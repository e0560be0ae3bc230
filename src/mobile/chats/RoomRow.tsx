/*
 * Draws one chat as a row: avatar, name, time, a line for typists or the last message, and counts
 * of callers and unread messages. The row is memoized on its props, while typing and the current
 * day reach it through hooks of its own. A tap anywhere on the main button opens the chat; the
 * context menu event and a separate small button both lead to the same menu handler. Without a
 * menu handler the row has neither.
 */
import { EllipsisVertical, Phone } from 'lucide-react';
import { type MouseEvent, memo } from 'react';
import { callersIn } from '../../../protocol/calls';
import type { Room } from '../../../protocol/records';
import { haptic } from '../../core/native/haptic';
import { PREVIEW_ICONS } from '../../rooms/previewIcons';
import { Ticks } from '../../rooms/Ticks';
import { TypingLine } from '../../rooms/TypingLine';
import { useTypingLabel } from '../../rooms/typing';
import { useWholePreview } from '../../rooms/useWholePreview';
import { RoomAvatar } from '../../widgets/avatar/RoomAvatar';
import { OneLine } from '../../widgets/format/OneLine';
import { type NounForms, pluralForm } from '../../widgets/format/plural';
import { formatListTime } from '../../widgets/format/times';
import { useToday } from '../../widgets/format/useToday';
import { Count } from '../../widgets/kit/Count';
import { classes } from '../../widgets/kit/classes';
import { EmojiIcon } from '../../widgets/kit/EmojiIcon';
import { Icon } from '../../widgets/kit/Icon';
import css from './RoomRow.module.css';
import { roomSubtitle } from './roomSubtitle';

/**
 * Forms for 1, 2 and 5 in Russian: 1 непрочитанное, 2 непрочитанных, 5 непрочитанных. The last two
 * coincide here but both places must be filled.
 */
const UNREAD: NounForms = ['непрочитанное', 'непрочитанных', 'непрочитанных'];

interface RoomRowProps {
  /**
   * Compared by identity: a changed room must arrive as a new object, since a record mutated in
   * place would not redraw the row.
   */
  room: Room;
  meId: string;
  onClick: (room: Room) => void;
  /** Gives the row its menu. */
  onContextMenu?: (room: Room) => void;
}

/** One chat in the list. It renders again only when its own room or typists change. */
export const RoomRow = memo(function RoomRow({ room, meId, onClick, onContextMenu }: RoomRowProps) {
  // Empty when there is nothing to show about typing; the last message then takes the line.
  const typingText = useTypingLabel(room, 'count');
  const today = useToday();
  useWholePreview(room);
  // Prevents the browser's own context menu from covering this one. The context menu event passes
  // 20 for the vibration, the button passes nothing and leaves the length to haptic.
  const openMenu = (event: MouseEvent, hapticMs?: number) => {
    event.preventDefault();
    haptic(hapticMs);
    onContextMenu?.(room);
  };

  // The menu button is a sibling of the main one, because HTML allows no button inside a button.
  // It also means that a tap on the menu does not open the chat. When onContextMenu is undefined
  // no listener is attached, and the browser's menu works as usual.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the menu has a button too
    <div
      className={classes(css.row, room.unreadCount > 0 && css.unread)}
      onContextMenu={onContextMenu && ((event) => openMenu(event, 20))}
    >
      <button type="button" className={css.room} data-qel-room-row={room.id} onClick={() => onClick(room)}>
        <span className={css.face} aria-hidden="true">
          <RoomAvatar room={room} size={58} />
        </span>
        <span className={css.line}>
          <span className={css.name}>
            <OneLine text={room.displayName} />
          </span>
          <time className={css.time}>{formatListTime(room.lastMessage?.createdAt, today)}</time>
        </span>
        <span className={css.line}>
          {typingText ? (
            <span className={css.typing}>
              <TypingLine label={typingText} />
            </span>
          ) : (
            <LastMessage room={room} meId={meId} />
          )}
          <Count value={callersIn(room.voiceParticipants).length} tone="call" icon={Phone} label="в звонке" />
          <Count value={room.unreadCount} label={pluralForm(room.unreadCount, UNREAD)} />
        </span>
      </button>
      {onContextMenu && (
        <button
          type="button"
          className={css.menu}
          aria-label="Меню чата"
          title="Меню чата"
          data-qel-chat-menu-btn="true"
          onClick={(event) => openMenu(event)}
        >
          <Icon of={EllipsisVertical} size={16} />
        </button>
      )}
    </div>
  );
});

/**
 * Builds the second line when nobody types: ticks, sender, sign and text, each part left out if
 * the subtitle lacks it. With sender Анна and text Привет it reads "Анна: Привет".
 */
function LastMessage({ room, meId }: Pick<RoomRowProps, 'room' | 'meId'>) {
  const { lastMessage } = room;
  const { sender, sign, text, isFileName } = roomSubtitle(room, meId);
  // Affects the styling of the line only; the number of callers is shown by the count next to it.
  const isInCall = callersIn(room.voiceParticipants).length > 0;
  // A text that is still empty is waiting for its key.
  const isLocked = lastMessage?.type === 'text' && !lastMessage.text;

  // Sender and text are separate one-line pieces, and the colon stands outside the sender's piece,
  // so shortening a long name does not remove it.
  return (
    <span className={classes(css.last, isInCall && css.call, isLocked && css.locked)}>
      <Ticks room={room} meId={meId} />
      {sender && (
        <span className={css.sender}>
          <OneLine text={sender} />
          {': '}
        </span>
      )}
      {sign && <EmojiIcon text={`${sign} `} icon={PREVIEW_ICONS[sign]} />}
      <OneLine text={text} isFileName={isFileName} />
    </span>
  );
}
