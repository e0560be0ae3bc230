import { Phone } from 'lucide-react';
import { onUnannouncedCall } from '../../core/native/notifications';
import type { Session } from '../../core/session/session';
import { findRoom, type SessionState } from '../../core/session/sessionState';
import { clearNotice, type Notice, noticeStore, showNotice } from '../../widgets/notices/notices';
import { nameOf } from '../screens/participants';
import { callStore } from './callState';

/**
 * Without the system's permission for notifications, a call is announced by a notice, with a key to answer it. Somebody
 * who is in a call already only reads of the other one. Returns the unsubscribe.
 */
export function announceCalls(session: Session, answer: (roomId: string) => void): () => void {
  let shown: { roomId: string; notice: Notice | null } | null = null;

  /** Answered somewhere, or over. */
  const withdrawOutdated = () => {
    if (!shown || noticeStore.getState() !== shown.notice) return;
    if (callStore.getState().roomId || !isWaiting(session.store.getState(), shown.roomId)) clearNotice();
  };
  const subscriptions = [
    onUnannouncedCall((roomId) => {
      const room = findRoom(session.store.getState(), roomId);
      const caller = room?.voiceParticipants.at(-1);
      if (!room || !caller) return;
      const place = room.type === 'dm' ? '' : `${room.displayName || 'Голосовой канал'}: `;
      const text = `📞 ${place}${nameOf(caller) || 'Собеседник'} в голосовом звонке`;
      if (callStore.getState().roomId) return showNotice(text);
      showNotice(text, 'info', { icon: Phone, label: 'Ответить на звонок', run: () => answer(roomId) });
      shown = { roomId, notice: noticeStore.getState() };
    }),
    session.store.subscribe(withdrawOutdated),
    callStore.subscribe(withdrawOutdated),
  ];
  return () => {
    for (const unsubscribe of subscriptions) unsubscribe();
    // Its key leads through a layout that has gone.
    if (shown && noticeStore.getState() === shown.notice) clearNotice();
  };
}

function isWaiting(state: SessionState, roomId: string): boolean {
  const people = findRoom(state, roomId)?.voiceParticipants ?? [];
  return people.length > 0 && people.every(({ userId }) => userId !== state.user?.id);
}
