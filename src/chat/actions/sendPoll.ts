import type { PollData } from '../../../protocol/records';
import { Failure } from '../../core/failure';
import type { SendTextOptions, Session } from '../../core/session/session';

/** Sends a poll as a message. Its text stands in for it where no poll is drawn. */
export async function sendPoll(
  session: Pick<Session, 'sendText' | 'store'>,
  roomId: string,
  pollData: PollData,
  options?: Pick<SendTextOptions, 'forwardedFrom' | 'signal'>,
): Promise<void> {
  const room = session.store.getState().rooms.find(({ id }) => id === roomId);
  if (room?.type === 'dm') throw new Failure('Опросы нельзя отправлять в личные сообщения');
  return session.sendText(roomId, `📊 ${pollData.question}`, { ...options, type: 'poll', pollData });
}
