import type { OutgoingMessage } from '../../../../protocol/records';
import { epochOf } from '../keys/recordSecrets';
import type { SessionContext } from '../sessionContext';
import { findRoom } from '../sessionState';
import type { UnsentMessage } from './unsentMessages';

/** The public keys of a direct chat's two people. When they change, nobody can read what was sealed before. */
export function directKeysOf({ store }: Pick<SessionContext, 'store'>, roomId: string): string | undefined {
  const { user } = store.getState();
  const room = findRoom(store.getState(), roomId);
  return room?.type === 'dm' ? `${user?.publicKeyJwk} ${room.dmPeer?.publicKeyJwk}` : undefined;
}

/** The members of a group still have its old keys: a file that has left this page stays as it was uploaded. */
export function needsSealing(
  context: Pick<SessionContext, 'store'>,
  { roomId, text, message, directKeys }: Pick<UnsentMessage, 'roomId' | 'text' | 'message' | 'directKeys'>,
  mayKeepOldKey = text === undefined,
): boolean {
  const room = findRoom(context.store.getState(), roomId);
  if (!message || !room) return !message;
  if (room.type === 'dm') return directKeysOf(context, roomId) !== directKeys;
  return !mayKeepOldKey && epochOf(room) !== message.keyEpoch;
}

/** A text with an old key is refused, and goes out again. Until its answer, only what would be refused with it may follow. */
export function mayBeRefusedAlone(text?: OutgoingMessage, next?: OutgoingMessage): boolean {
  if (!text?.needsNewestKey || text.keyEpoch === undefined) return false;
  return !next?.needsNewestKey || next.keyEpoch !== text.keyEpoch;
}
