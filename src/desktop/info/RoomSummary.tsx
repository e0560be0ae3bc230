/*
 * Shows the room's picture and name with the actions that suit its kind, and leaves the work to
 * callbacks and the frame. With a `dmPeer`, the picture and the link under the name both open that
 * person's profile; without one, a head count takes the place of the link.
 */
import { RoomPicture } from '../../chat/ui/details/RoomPicture';
import type { RoomDetails } from '../../chat/ui/details/useRoomDetails';
import { excerpt } from '../../core/tools/excerpt';
import { useFrame } from '../frame';
import css from './RoomSummary.module.css';

interface RoomSummaryProps {
  details: RoomDetails;
  onViewAvatar: () => void;
  onChangeAvatar: () => void;
  onLeave: () => void;
  onDelete: () => void;
}

/** The top of the drawer: picture, name, and the way out of the room. */
export function RoomSummary({ details, onViewAvatar, onChangeAvatar, onLeave, onDelete }: RoomSummaryProps) {
  const { openUserProfile } = useFrame();
  const { room, rights, counts } = details;
  const { dmPeer } = room;
  // Undefined without a peer, which lets `??` pick the next case for the picture: the avatar
  // viewer if the room has an avatar, otherwise no click handler.
  const openPeer = dmPeer && (() => openUserProfile(dmPeer));

  // The head count uses `||`, so a 0 is skipped as well: 0 counted and a `memberCount` of 5 gives
  // 5, and with neither the line says 1.
  return (
    <div className={css.summary}>
      <RoomPicture
        room={room}
        size={64}
        onClick={openPeer ?? (room.displayAvatar ? onViewAvatar : undefined)}
        changeLabel="Сменить аватарку группы"
        onChange={rights.canManageGroup ? onChangeAvatar : undefined}
      />
      <div>
        <h2 dir="auto">{excerpt(room.displayName)}</h2>
        <p>
          {dmPeer ? (
            <button type="button" className={css.peer} onClick={openPeer}>
              @{dmPeer.username} • Открыть профиль
            </button>
          ) : (
            <span>Участников: {counts.members || room.memberCount || 1}</span>
          )}
          {room.type === 'dm' && (
            <button type="button" className={css.exit} onClick={onDelete}>
              Удалить диалог
            </button>
          )}
          {rights.isGroup && (
            <button type="button" className={css.exit} data-qel-leave-room="true" onClick={onLeave}>
              Покинуть группу
            </button>
          )}
        </p>
      </div>
    </div>
  );
}
