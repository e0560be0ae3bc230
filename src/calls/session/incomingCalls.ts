import { Phone } from 'lucide-react';
import { onUnannouncedCall } from '../../core/native/notifications';
import type { Session } from '../../core/session/session';
import { findRoom, type SessionState } from '../../core/session/sessionState';
import { showNotice, showStandingNotice, standingNotices, withdrawNotice } from '../../widgets/notices/notices';
import { nameOf } from '../screens/participants';
import { callStore } from './callState';

/** A group may stay in its call all evening. */
const GROUP_RINGS_MS = 45_000;

/**
 * Without the system's permission for notifications, a call is announced by a notice, with a key to answer it. It stays
 * until the call is answered, declined or over. Somebody who is in a call already only reads of the other one. Returns
 * the unsubscribe.
 */
export function announceCalls(session: Session, answer: (roomId: string) => void): () => void {
  const answerKey = (roomId: string) => ({ icon: Phone, label: 'Ответить на звонок', run: () => answer(roomId) });

  /** Answered somewhere, or over. */
  const withdrawOutdated = () => {
    const isBusy = callStore.getState().roomId !== null;
    for (const { callRoomId } of standingNotices.getState())
      if (isBusy || !isWaiting(session.store.getState(), callRoomId)) withdrawNotice(callRoomId);
  };
  withdrawOutdated();
  // The layout may change while it rings, and the key must lead through the one on the screen.
  for (const notice of standingNotices.getState())
    showStandingNotice({ ...notice, action: answerKey(notice.callRoomId) });

  const subscriptions = [
    onUnannouncedCall((roomId) => {
      const room = findRoom(session.store.getState(), roomId);
      const caller = room?.voiceParticipants.at(-1);
      if (!room || !caller) return;
      const place = room.type === 'dm' ? '' : `${room.displayName || 'Голосовой канал'}: `;
      const text = `📞 ${place}${nameOf(caller) || 'Собеседник'} в голосовом звонке`;
      if (callStore.getState().roomId) return showNotice(text);
      const shownMs = room.type === 'dm' ? undefined : GROUP_RINGS_MS;
      showStandingNotice({ callRoomId: roomId, text, tone: 'info', action: answerKey(roomId), shownMs });
    }),
    session.store.subscribe(withdrawOutdated),
    callStore.subscribe(withdrawOutdated),
  ];
  return () => {
    for (const unsubscribe of subscriptions) unsubscribe();
  };
}

function isWaiting(state: SessionState, roomId: string): boolean {
  const people = findRoom(state, roomId)?.voiceParticipants ?? [];
  return people.length > 0 && people.every(({ userId }) => userId !== state.user?.id);
}
