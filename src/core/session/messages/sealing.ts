/*
 * Turns what a person writes into a message that can leave the device: the text and whatever goes
 * with it are encrypted with the room's key and labelled with that key's epoch. `sealText` finds
 * the room, then its key, and hands both key and epoch to `sealFields`, which encrypts the parts
 * side by side. A missing room, a missing key or too long a text ends in an error that can be
 * shown.
 */
import { encryptString, sealedLength } from '../../../../protocol/crypto/texts';
import { MAX_MESSAGE_TEXT } from '../../../../protocol/limits';
import type { OutgoingMessage, ReplyRef, Room } from '../../../../protocol/records';
import { encryptPollData, encryptReply } from '../../crypto/records';
import { Failure } from '../../failure';
import type { RoomKey } from '../keyring';
import type { SendTextOptions } from '../session';
import { missingKeyFailure, type SessionCore } from '../sessionContext';
import { findRoom } from '../sessionState';

/** A quotation shows one line: the whole text would make the answer to a long message too long itself. */
const MAX_QUOTE = 300;

export function requireRoom({ store }: SessionCore, roomId: string): Room {
  const room = findRoom(store.getState(), roomId);
  if (!room) throw new Failure('Чат не найден');
  return room;
}

export function refuseTooLong(text: string): void {
  // The limit is compared with the length after sealing, not with `text.length`.
  if (sealedLength(text) > MAX_MESSAGE_TEXT) throw new Failure('Сообщение слишком длинное');
}

/** Key and epoch together, before anything is sealed: the room's key may change at any moment. */
export async function requireRoomKey(core: SessionCore, room: Room, keyEpoch?: number): Promise<RoomKey> {
  // Without `keyEpoch` the keyring chooses; a given one is for a message that has to stay with the
  // epoch it was written under.
  const roomKey = await core.keyring.roomKey(room, keyEpoch);
  if (roomKey) return roomKey;
  throw missingKeyFailure(core);
}

/** A text, a forwarded one or a poll, ready to leave. */
export async function sealText(
  core: SessionCore,
  roomId: string,
  text: string,
  options: SendTextOptions = {},
): Promise<OutgoingMessage> {
  const fields = await sealFields(core, await requireRoomKey(core, requireRoom(core, roomId)), text, options);
  const senderId = core.store.getState().user?.id ?? '';
  // `needsNewestKey` goes with `keyEpoch`: `mayBeRefusedAlone` reads both to decide whether the
  // next message may follow before this one is answered.
  return { roomId, senderId, type: options.type ?? 'text', ...fields, needsNewestKey: true };
}

type SealedFields = Pick<OutgoingMessage, 'text' | 'replyTo' | 'forwardedFrom' | 'pollData' | 'keyEpoch'>;

/** What every message carries, sealed. */
export async function sealFields(
  core: SessionCore,
  { key, keyEpoch }: RoomKey,
  text: string,
  { replyTo, forwardedFrom, pollData }: Pick<SendTextOptions, 'replyTo' | 'forwardedFrom' | 'pollData'>,
): Promise<SealedFields> {
  const [sealedText, reply, origin, poll] = await Promise.all([
    encryptString(key, text),
    replyTo && encryptReply(key, shortenQuote(replyTo)),
    forwardedFrom && encryptString(key, forwardedFrom),
    pollData && encryptPollData(key, pollData),
  ]);
  // A key without an epoch leaves the field out altogether, instead of setting it to `undefined`.
  const fields: SealedFields = { text: sealedText, ...(keyEpoch === undefined ? {} : { keyEpoch }) };
  const { sendsNullFields } = core.getPolicy();
  // Three outcomes for each optional part: its sealed value, `null` if the policy wants absent
  // parts named, or no field at all.
  if (reply || sendsNullFields) fields.replyTo = reply ? JSON.stringify(reply) : null;
  if (origin || sendsNullFields) fields.forwardedFrom = origin || null;
  if (poll || sendsNullFields) fields.pollData = poll ? JSON.stringify(poll) : null;
  return fields;
}

function shortenQuote(reply: ReplyRef): ReplyRef {
  // Spreading a string goes by code points, so the cut can't split an emoji's surrogate pair. A
  // quotation of 400 plain letters keeps its first 300 and gets an ellipsis.
  const characters = [...reply.text.slice(0, 2 * MAX_QUOTE)];
  return characters.length > MAX_QUOTE ? { ...reply, text: `${characters.slice(0, MAX_QUOTE).join('')}…` } : reply;
}
