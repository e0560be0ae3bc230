import type { PollData } from '../../../protocol/records';
import type { SendTextOptions, Session } from '../../core/session/session';

/** Sends a poll as a message. Its text stands in for it where no poll is drawn. */
export function sendPoll(
  session: Pick<Session, 'sendText'>,
  roomId: string,
  pollData: PollData,
  options?: Pick<SendTextOptions, 'forwardedFrom' | 'signal'>,
): Promise<void> {
  return session.sendText(roomId, `📊 ${pollData.question}`, { ...options, type: 'poll', pollData });
}
