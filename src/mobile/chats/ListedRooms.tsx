/*
 * Chooses what stands in the body of the chats screen when nothing is searched: rows,
 * placeholders, an empty notice or an error with a retry. Rooms and their loading phase come from
 * the session, and the filter comes from the screen.
 */
import type { Room } from '../../../protocol/records';
import { filterRooms, type RoomFilter } from '../../rooms/findRooms';
import { ErrorLine } from '../../widgets/kit/ErrorLine';
import { Skeleton } from '../../widgets/kit/Skeleton';
import { useSession, useSessionState } from '../../widgets/session/SessionProvider';
import { useFrame } from '../frame';
import { EmptyList } from './EmptyList';
import css from './ListedRooms.module.css';
import { RoomList } from './RoomList';

interface ListedRoomsProps {
  filter: RoomFilter;
  /**
   * This and onMenu go on to memoized rows, so the caller should keep them the same between
   * renders.
   */
  onOpen: (room: Room) => void;
  onMenu: (room: Room) => void;
}

/** The chats in the session's order, or the loading, empty or failed state. */
export function ListedRooms({ filter, onOpen, onMenu }: ListedRoomsProps) {
  const { refresh } = useSession();
  const { scrolled } = useFrame();
  const rooms = useSessionState((state) => state.rooms);
  const phase = useSessionState(({ roomsPhase }) => roomsPhase);
  // Rooms win over the phase: those already known stay visible during a reload or after a failed
  // one. The phase matters only when the filter leaves nothing.
  const shown = filterRooms(rooms, filter);

  // A new key makes React mount a fresh list for another filter, so the window of rows starts over
  // instead of carrying its state across.
  if (shown.length > 0)
    return <RoomList key={filter} rooms={shown} scrolledPx={scrolled.get('chats')} onOpen={onOpen} onMenu={onMenu} />;
  if (phase === 'loading') return <Skeletons />;
  if (phase === 'ready') return <EmptyList filter={filter} />;
  // Reached with no rooms to show in a phase that is neither 'loading' nor 'ready'.
  return (
    <ErrorLine className={css.error} onRetry={refresh}>
      Не удалось загрузить чаты
    </ErrorLine>
  );
}

/** Widths of name and last message, in percent. */
const BONES = [
  [38, 72],
  [52, 60],
  [30, 80],
  [44, 48],
  [58, 66],
  [36, 74],
  [48, 56],
  [40, 70],
] as const;

/**
 * The first number of a pair is also the React key, so the name widths must stay distinct. The
 * first placeholder has a name line of 38% and a message line of 72%.
 */
function Skeletons() {
  return BONES.map(([name, text]) => (
    <div key={name} className={css.skeletons}>
      <Skeleton width={58} height={58} round />
      <Skeleton width={`${name}%`} />
      <Skeleton width={`${text}%`} />
    </div>
  ));
}
