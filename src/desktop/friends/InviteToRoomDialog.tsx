/*
 * Lists the user's groups in a dialog and invites the given friend into the one that is clicked.
 * The groups come from the session's rooms and are drawn through `WindowedRooms`. A click records
 * the room, then waits for `inviteFriend`; a truthy result closes the dialog, any other leaves it
 * open for another try.
 */
import { useState } from 'react';
import type { Room, User } from '../../../protocol/records';
import { PersonRow } from '../../people/PersonRow';
import { isGroupRoom } from '../../rooms/findRooms';
import { avatarOfRoom } from '../../rooms/RoomAvatar';
import { WindowedRooms } from '../../rooms/WindowedRooms';
import { Spinner } from '../../widgets/kit/Spinner';
import { Dialog } from '../../widgets/panels/Dialog';
import { useSessionState } from '../../widgets/session/SessionProvider';
import css from './InviteToRoomDialog.module.css';
import { useWideFriendActions } from './useWideFriendActions';

/** The height of a `PersonRow`. */
const ROW_HEIGHT = 60;

/** Invites a friend into one of the groups. After a refusal it stays open. */
export function InviteToRoomDialog({ user, onClose }: { user: User; onClose: () => void }) {
  const { busy, inviteFriend } = useWideFriendActions();
  // Filtered outside the selector, which thus returns the stored array itself. A filter inside
  // would give a new array on each call, and so look like a change every time.
  const groups = useSessionState((state) => state.rooms).filter(isGroupRoom);
  // The room clicked last, which matters only while `busy`: it decides which row shows the
  // spinner.
  const [chosenId, setChosenId] = useState<string | null>(null);

  const invite = async (room: Room) => {
    // The rows are merely marked `aria-disabled`, which doesn't stop clicks, so a second
    // invitation during the first is turned away here.
    if (busy) return;
    setChosenId(room.id);
    if (await inviteFriend(user, room)) onClose();
  };
  const renderRow = (room: Room) => (
    <PersonRow
      key={room.id}
      avatar={{ ...avatarOfRoom(room), size: 40 }}
      name={room.displayName}
      about={room.type === 'voice' ? 'Голосовой канал' : 'Беседа'}
      mark={busy && room.id === chosenId ? <Spinner size={16} /> : <span className={css.invite}>Пригласить</span>}
      aria-disabled={busy}
      onClick={() => invite(room)}
    />
  );

  return (
    <Dialog open onClose={onClose} title={`Пригласить @${user.username} в беседу`}>
      {groups.length === 0 ? (
        <p className={css.nothing}>У вас пока нет бесед или голосовых каналов, куда можно пригласить друга.</p>
      ) : (
        <div className={css.list}>
          <WindowedRooms rooms={groups} rowHeight={ROW_HEIGHT} renderRow={renderRow} />
        </div>
      )}
    </Dialog>
  );
}
