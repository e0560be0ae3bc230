/*
 * Seals and opens the texts inside messages, replies and polls, and leaves ids, votes and flags
 * readable. Incoming data is first brought into shape by the normalizing functions, then each text
 * goes through readField, which copes with a missing key. Polls take the same walk in both
 * directions through mapPollTexts, with a different change applied to each text.
 */
import { decryptString, encryptString, isSealed, isUnreadable, PLACEHOLDERS } from '../../../protocol/crypto/texts';
import { normalizeMessage } from '../../../protocol/message';
import { normalizePoll } from '../../../protocol/poll';
import type { Message, PollData, ReplyRef, WireMessage } from '../../../protocol/records';
import { readFileName, readName } from '../../../protocol/untrusted';

/** A message as screens may show it, whatever arrived and whether or not there is a key. */
export async function decryptMessageRecord(key: CryptoKey | null, wire: WireMessage): Promise<Message> {
  const sealed = normalizeMessage(wire);
  // Names are tidied after decryption, since before it there is only sealed text to look at. The
  // `&&` lets an absent sender, reply or poll through as it is, without making up a placeholder
  // for it.
  const [text, fileName, fileMime, forwardedFrom, replyTo, pollData] = await Promise.all([
    readField(key, sealed.text, PLACEHOLDERS.text),
    readField(key, sealed.fileName, PLACEHOLDERS.fileName).then(readFileName),
    readField(key, sealed.fileMime, PLACEHOLDERS.fileMime),
    sealed.forwardedFrom && readField(key, sealed.forwardedFrom, PLACEHOLDERS.forwardedFrom).then(readName),
    sealed.replyTo && decryptReply(key, sealed.replyTo),
    sealed.pollData && decryptPollTexts(key, sealed.pollData),
  ]);
  return { ...sealed, text, fileName, fileMime, forwardedFrom, replyTo, pollData };
}

/** Whether another key of the room might show more of this message. */
export function isMessageUnreadable(message: Message): boolean {
  const { text, fileName, fileMime, forwardedFrom, replyTo, pollData } = message;
  // A reply is judged by its text and a poll by its question; absent fields are skipped.
  return [text, fileName, fileMime, forwardedFrom, replyTo?.text, pollData?.question].some(
    (field) => field != null && isUnreadable(field),
  );
}

export async function encryptReply(key: CryptoKey, reply: ReplyRef): Promise<ReplyRef> {
  const [senderName, text] = await Promise.all([encryptString(key, reply.senderName), encryptString(key, reply.text)]);
  // Built field by field, so anything else on the object handed in is not passed on unsealed.
  return { id: reply.id, senderName, text };
}

export async function encryptPollData(key: CryptoKey, poll: PollData): Promise<PollData> {
  return mapPollTexts({ ...poll, options: poll.options ?? [] }, (text) => encryptString(key, text));
}

/** Null when the input is no poll. */
export async function decryptPollData(key: CryptoKey | null, input: unknown): Promise<PollData | null> {
  const poll = normalizePoll(input);
  return poll && decryptPollTexts(key, poll);
}

function decryptPollTexts(key: CryptoKey | null, poll: PollData): Promise<PollData> {
  return mapPollTexts(poll, (text, part) =>
    readField(key, text, part === 'question' ? PLACEHOLDERS.pollQuestion : PLACEHOLDERS.pollOption),
  );
}

/**
 * Returns a new poll with copied options in the same order; the poll passed in stays as it was.
 */
async function mapPollTexts(
  poll: PollData,
  change: (text: string, part: 'question' | 'option') => Promise<string>,
): Promise<PollData> {
  const [question, options] = await Promise.all([
    change(poll.question, 'question'),
    Promise.all(poll.options.map(async (option) => ({ ...option, text: await change(option.text, 'option') }))),
  ]);
  return { ...poll, question, options };
}

async function decryptReply(key: CryptoKey | null, reply: ReplyRef): Promise<ReplyRef> {
  const [senderName, text] = await Promise.all([
    readField(key, reply.senderName, PLACEHOLDERS.replySender).then(readName),
    readField(key, reply.text, PLACEHOLDERS.replyText),
  ]);
  return { id: reply.id, senderName, text };
}

/**
 * The given placeholder serves when there is no key. With a key, decryptString decides, also about
 * what to show for a text it can't open. Without one, a sealed file name gives
 * PLACEHOLDERS.fileName, while a plain "b" stays "b".
 */
async function readField(key: CryptoKey | null, stored: string, placeholder: string): Promise<string> {
  if (key) return decryptString(key, stored);
  return isSealed(stored) ? placeholder : stored;
}
