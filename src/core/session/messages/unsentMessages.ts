import { LONGEST_ABSENCE_MS } from '../../../../protocol/limits';
import { normalizeMessage } from '../../../../protocol/message';
import type { Message, OutgoingMessage, ReplyRef } from '../../../../protocol/records';
import type { TextStorage } from '../../platform';
import { excerpt } from '../../tools/excerpt';
import { listOf, type StoredValue, storedValue } from '../../tools/storedValue';
import type { SendTextOptions } from '../session';

/** Leaves the notice room for the reason. */
const ROOM_NAME_LENGTH = 40;

/** A message that may not have reached the server when the client went away. */
export interface UnsentMessage {
  roomId: string;
  /** For the notice: somebody who was removed has the room no longer. */
  roomName?: string;
  /** What was written, and what goes with it: it may have to be sealed again. Absent for files. */
  text?: string;
  options?: Omit<SendTextOptions, 'signal'>;
  message?: OutgoingMessage;
  /** Earlier versions kept only this of the sealed message: its text. */
  mark?: string;
  /** The public keys of a direct chat's two people, when it was sealed. */
  directKeys?: string;
  writtenAt: number;
  /** The room's newest message at that time. */
  after: number;
  /** The page that looks after it. */
  page?: string;
}

export function unsentMessages(storage: TextStorage, userId: string): StoredValue<UnsentMessage[]> {
  return storedValue({ storage, key: `qel_unsent_${userId}`, form: listOf(isUnsentMessage), otherwise: [] });
}

/** Without anything that can be read on the device. Its text can't be sealed again, so it keeps an old key as files do. */
export function onlySealed({ roomId, message, directKeys, writtenAt, after, page }: UnsentMessage): UnsentMessage[] {
  if (!message) return [];
  const { needsNewestKey: _, ...sealed } = message;
  return [{ roomId, message: sealed, directKeys, writtenAt, after, page }];
}

function isUnsentMessage(entry: unknown): entry is UnsentMessage {
  const { roomId, text, message, after } = (entry ?? {}) as Partial<UnsentMessage>;
  const hasContent = typeof text === 'string' || typeof message?.text === 'string';
  return typeof roomId === 'string' && hasContent && typeof after === 'number';
}

/** `roomName` is absent for the room that is open. */
export function describeUnsent(roomName: string | undefined, reason: string): string {
  return roomName ? `Не отправлено в «${excerpt(roomName, ROOM_NAME_LENGTH)}». ${reason}` : reason;
}

/** What somebody wrote into the composer: the only thing that a draft can hold. */
export function isTyped({ options = {} }: Pick<UnsentMessage, 'options'>): boolean {
  return !options.forwardedFrom && !options.pollData && (options.type ?? 'text') === 'text';
}

/** The server remembers only so long what has arrived, and would take it for new. Earlier versions noted no time. */
export function isForgotten({ writtenAt, after }: UnsentMessage, now: number): boolean {
  const since = writtenAt || after;
  return since > 0 && now - since > LONGEST_ABSENCE_MS;
}

/** As much of it as a draft shows. */
export function quotedMessage(roomId: string, quoted: ReplyRef | undefined): Message | null {
  return quoted ? normalizeMessage({ ...quoted, roomId, senderDisplayName: quoted.senderName }) : null;
}
