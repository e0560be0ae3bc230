import { Phone } from 'lucide-react';
import { onUnannouncedCall } from '../../core/native/notifications';
import type { Session } from '../../core/session/session';
import { findRoom, type SessionState } from '../../core/session/sessionState';
import { showNotice, showStandingNotice, standingNotices, withdrawNotice } from '../../widgets/notices/notices';
import { nameOf } from '../screens/participants';
import { callStore } from './callState';

/** A group may stay in its call all evening. */
const GROUP_RINGS_MS = 45_000;

/** Leads through the layout on the screen, which may change while it rings. */
let answerCall = (_roomId: string) => {};

/**
 * Without the system's permission for notifications, a call is announced by a notice, with a key to answer it. It stays
 * until the call is answered, declined or over. Somebody who is in a call already only reads of the other one. Returns
 * the unsubscribe.
 */
export function announceCalls(session: Session, answer: (roomId: string) => void): () => void {
  answerCall = answer;

  /** Answered somewhere, or over. */
  const withdrawOutdated = () => {
    const isBusy = callStore.getState().roomId !== null;
    for (const { id } of standingNotices.getState()) {
      const [, roomId] = CALL.exec(id) ?? [];
      if (roomId && (isBusy || !isWaiting(session.store.getState(), roomId))) withdrawNotice(id);
    }
  };
  withdrawOutdated();

  const subscriptions = [
    onUnannouncedCall((roomId) => {
      const room = findRoom(session.store.getState(), roomId);
      const caller = room?.voiceParticipants.at(-1);
      if (!room || !caller) return;
      const place = room.type === 'dm' ? '' : `${room.displayName || 'Голосовой канал'}: `;
      const text = `📞 ${place}${nameOf(caller) || 'Собеседник'} в голосовом звонке`;
      if (callStore.getState().roomId) return showNotice(text);
      const action = { icon: Phone, label: 'Ответить на звонок', run: () => answerCall(roomId) };
      const shownMs = room.type === 'dm' ? undefined : GROUP_RINGS_MS;
      showStandingNotice({ id: `call ${roomId}`, text, tone: 'info', action, shownMs });
    }),
    session.store.subscribe(withdrawOutdated),
    callStore.subscribe(withdrawOutdated),
  ];
  return () => {
    for (const unsubscribe of subscriptions) unsubscribe();
  };
}

/** The ids of these notices. */
const CALL = /^call (.+)/;

function isWaiting(state: SessionState, roomId: string): boolean {
  const people = findRoom(state, roomId)?.voiceParticipants ?? [];
  return people.length > 0 && people.every(({ userId }) => userId !== state.user?.id);
}
