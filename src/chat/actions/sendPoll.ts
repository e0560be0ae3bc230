import type { PollData } from '../../../protocol/records';
import { Failure } from '../../core/failure';
import type { SendTextOptions } from '../../core/session/session';
import { findRoom } from '../../core/session/sessionState';
import type { ChatContext } from '../chatContext';

/** Sends a new or forwarded poll. The message's text is shown wherever no poll is drawn, as in the list of rooms. */
export async function sendPoll(
  { session, getPolicy }: Pick<ChatContext, 'session' | 'getPolicy'>,
  roomId: string,
  pollData: PollData,
  options?: Pick<SendTextOptions, 'forwardedFrom' | 'signal'>,
): Promise<void> {
  if (findRoom(session.store.getState(), roomId)?.type === 'dm') throw new Failure(getPolicy().texts.pollInDirectChat);
  return session.sendText(roomId, `📊 ${pollData.question}`, { ...options, type: 'poll', pollData });
}
