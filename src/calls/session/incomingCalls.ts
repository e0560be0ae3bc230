import { Phone } from 'lucide-react';
import { onUnannouncedCall } from '../../core/native/notifications';
import type { Session } from '../../core/session/session';
import { findRoom, type SessionState } from '../../core/session/sessionState';
import {
  type StandingNotice,
  showNotice,
  showStandingNotice,
  standingNotices,
  withdrawNotice,
} from '../../widgets/notices/notices';
import { nameOf } from '../screens/participants';
import { callStore } from './callState';

/** A group may stay in its call all evening. */
const GROUP_RINGS_MS = 45_000;

/** Friends who called during another call, or when it was answered. Whoever still waits when it ends rings again. */
let onHold: StandingNotice[] = [];

/**
 * Without the system's permission for notifications, a call is announced by a notice, with a key to answer it. It stays
 * until the call is answered, declined or over. Somebody who is in a call already only reads of the other one. Returns
 * the unsubscribe.
 */
export function announceCalls(session: Session, answer: (roomId: string) => void): () => void {
  const ring = (notice: StandingNotice) => {
    const run = () => answer(notice.callRoomId);
    showStandingNotice({ ...notice, action: { icon: Phone, label: 'Ответить на звонок', run } });
  };

  /** Answered somewhere, or over. */
  const withdrawOutdated = () => {
    const { roomId: ownCall } = callStore.getState();
    const isStillWaiting = ({ callRoomId }: StandingNotice) => isWaiting(session.store.getState(), callRoomId);
    for (const notice of standingNotices.getState()) {
      if (!ownCall && isStillWaiting(notice)) continue;
      withdrawNotice(notice.callRoomId);
      if (ownCall) hold(notice);
    }
    // Whoever was answered after all must not ring when one hangs up.
    onHold = onHold.filter(({ callRoomId }) => callRoomId !== ownCall);
    if (ownCall) return;
    const resumed = onHold.filter(isStillWaiting);
    onHold = [];
    for (const notice of resumed) ring(notice);
  };
  withdrawOutdated();
  // The layout may change while it rings, and the key must lead through the one on the screen.
  for (const notice of standingNotices.getState()) ring(notice);

  const subscriptions = [
    onUnannouncedCall((roomId) => {
      const room = findRoom(session.store.getState(), roomId);
      const caller = room?.voiceParticipants.at(-1);
      if (!room || !caller) return;
      const place = room.type === 'dm' ? '' : `${room.displayName || 'Голосовой канал'}: `;
      const text = `📞 ${place}${nameOf(caller) || 'Собеседник'} в голосовом звонке`;
      const shownMs = room.type === 'dm' ? undefined : GROUP_RINGS_MS;
      const notice: StandingNotice = { callRoomId: roomId, text, tone: 'info', shownMs };
      if (!callStore.getState().roomId) return ring(notice);
      showNotice(text);
      hold(notice);
    }),
    session.store.subscribe(withdrawOutdated),
    callStore.subscribe(withdrawOutdated),
  ];
  return () => {
    for (const unsubscribe of subscriptions) unsubscribe();
  };
}

function hold(notice: StandingNotice): void {
  // By then, a group may have been in its call for hours.
  if (notice.shownMs === undefined) onHold.push(notice);
}

function isWaiting(state: SessionState, roomId: string): boolean {
  const people = findRoom(state, roomId)?.voiceParticipants ?? [];
  return people.length > 0 && people.every(({ userId }) => userId !== state.user?.id);
}
