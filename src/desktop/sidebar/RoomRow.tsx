import { LogOut, Phone, Trash2 } from 'lucide-react';
import { memo } from 'react';
import { callersIn } from '../../../protocol/calls';
import type { Room } from '../../../protocol/records';
import { isGroupRoom } from '../../rooms/findRooms';
import { PREVIEW_ICONS } from '../../rooms/previewIcons';
import { Ticks } from '../../rooms/Ticks';
import { TypingLine } from '../../rooms/TypingLine';
import { useTypingLabel } from '../../rooms/typing';
import { useWholePreview } from '../../rooms/useWholePreview';
import { FramedAvatar } from '../../widgets/avatar/FramedAvatar';
import { avatarOfRoom } from '../../widgets/avatar/RoomAvatar';
import { OneLine } from '../../widgets/format/OneLine';
import { type NounForms, pluralForm } from '../../widgets/format/plural';
import { formatListTime } from '../../widgets/format/times';
import { useToday } from '../../widgets/format/useToday';
import { Count } from '../../widgets/kit/Count';
import { classes } from '../../widgets/kit/classes';
import { EmojiIcon } from '../../widgets/kit/EmojiIcon';
import { IconButton } from '../../widgets/kit/IconButton';
import { useFrame } from '../frame';
import { useRoomConfirmations } from '../roomConfirmations';
import css from './RoomRow.module.css';
import { roomPreview } from './roomPreview';

/** As in RoomRow.module.css. */
export const ROOM_ROW_HEIGHT = 72;

const UNREAD: NounForms = ['непрочитанное', 'непрочитанных', 'непрочитанных'];

interface RoomRowProps {
  room: Room;
  meId: string;
  isOpen: boolean;
}

/** Its buttons are siblings, not nested, so a click or a key on one never reaches another. */
export const RoomRow = memo(function RoomRow({ room, meId, isOpen }: RoomRowProps) {
  const { go } = useFrame();
  const today = useToday();
  useWholePreview(room);

  return (
    <div className={classes(css.row, isOpen && css.open, room.unreadCount > 0 && css.unread)}>
      <button
        type="button"
        className={css.room}
        data-qel-room-row={room.id}
        aria-current={isOpen || undefined}
        onClick={() => go({ kind: 'openRoom', roomId: room.id })}
      >
        <span className={css.firstLine}>
          <OneLine text={room.displayName} />
          <Ticks room={room} meId={meId} />
          <time className={css.time}>{formatListTime(room.lastMessage?.createdAt, today)}</time>
        </span>
        <SecondLine room={room} isOpen={isOpen} />
        <span className={css.badges}>
          <Count value={callersIn(room.voiceParticipants).length} tone="call" icon={Phone} label="в звонке" />
          <Count value={room.unreadCount} label={pluralForm(room.unreadCount, UNREAD)} />
        </span>
      </button>
      <RoomFace room={room} isOpen={isOpen} />
      <ExitButton room={room} />
    </div>
  );
});

function RoomFace({ room, isOpen }: Omit<RoomRowProps, 'meId'>) {
  const { openUserProfile } = useFrame();
  const peer = room.type === 'dm' ? room.dmPeer : undefined;
  const profileButton = peer && { title: 'Открыть профиль пользователя', onClick: () => openUserProfile(peer) };
  return <FramedAvatar {...avatarOfRoom(room)} {...profileButton} className={css.face} size={54} glow={isOpen} />;
}

function SecondLine({ room, isOpen }: Omit<RoomRowProps, 'meId'>) {
  const typing = useTypingLabel(room, 'list');
  if (typing) {
    return (
      <span className={classes(css.preview, css.online)}>
        <TypingLine label={typing} />
      </span>
    );
  }

  const { sign, text, isFileName, tone } = roomPreview(room, isOpen);
  return (
    <span className={classes(css.preview, tone && css[tone])}>
      {sign && <EmojiIcon text={`${sign} `} icon={PREVIEW_ICONS[sign]} />}
      <OneLine text={text} isFileName={isFileName} />
    </span>
  );
}

/** Saved messages can be neither left nor deleted. */
function ExitButton({ room }: { room: Room }) {
  const { confirmDeleteDirectChat, confirmLeaveGroup } = useRoomConfirmations();
  const look = { className: css.exit, size: 'small', danger: true } as const;
  if (room.type === 'dm') {
    return <IconButton {...look} icon={Trash2} label="Удалить диалог" onClick={() => confirmDeleteDirectChat(room)} />;
  }
  if (!isGroupRoom(room)) return null;
  return <IconButton {...look} icon={LogOut} label="Покинуть группу" onClick={() => confirmLeaveGroup(room)} />;
}
