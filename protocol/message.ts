import { normalizePoll } from './poll';
import { MESSAGE_TYPES, type Message, type Reaction, type ReplyRef } from './records';
import { readCount, readList, readName, readNumber, readRecord, readText, readTexts, readTime } from './untrusted';

const MAX_DURATION_SECONDS = 24 * 3600;

/**
 * Any message from outside as a sound record whose texts are still sealed.
 * A reply or poll that makes no sense counts as none.
 */
export function normalizeMessage(input: unknown): Message {
  const message = readRecord(input) ?? {};
  const keyEpoch = readCount(message.keyEpoch);
  return {
    id: readText(message.id),
    roomId: readText(message.roomId),
    senderId: readText(message.senderId),
    senderUsername: readName(message.senderUsername),
    senderDisplayName: readName(message.senderDisplayName),
    senderAvatar: readText(message.senderAvatar),
    senderAvatarOriginal: readText(message.senderAvatarOriginal),
    senderIsDev: message.senderIsDev === true,
    senderIsBot: message.senderIsBot === true,
    senderFrameId: readText(message.senderFrameId),
    type: MESSAGE_TYPES.find((type) => type === message.type) ?? 'text',
    text: readText(message.text),
    fileUrl: readFileUrl(message.fileUrl),
    fileName: readName(message.fileName),
    fileSize: readCount(message.fileSize) ?? 0,
    fileMime: readText(message.fileMime),
    duration: readDuration(message.duration),
    createdAt: readTime(message.createdAt) ?? 0,
    editedAt: readNumber(message.editedAt) ?? null,
    isRead: message.isRead === true,
    readAt: readNumber(message.readAt) ?? null,
    isListened: message.isListened === true,
    listenedAt: readNumber(message.listenedAt) ?? null,
    reactions: normalizeReactions(message.reactions),
    replyTo: normalizeReply(message.replyTo),
    forwardedFrom: readName(message.forwardedFrom) || null,
    pollData: normalizePoll(message.pollData),
    ...(keyEpoch ? { keyEpoch } : {}),
    ...(message.lacksText === true ? { lacksText: true } : {}),
  };
}

/** An absurd claim counts as none: the player then takes the length from the file. */
function readDuration(input: unknown): number {
  const seconds = readNumber(input) ?? 0;
  return seconds <= MAX_DURATION_SECONDS ? seconds : 0;
}

/** Screens open this address: it may lead to a file, never to a script. */
function readFileUrl(input: unknown): string {
  const address = readText(input);
  try {
    return /^https?:$/.test(new URL(address, 'https://server').protocol) ? address : '';
  } catch {
    return '';
  }
}

function normalizeReply(input: unknown): ReplyRef | null {
  const reply = readRecord(input);
  return reply && { id: readText(reply.id), senderName: readName(reply.senderName), text: readText(reply.text) };
}

/** One emoji and its joiners, of today or of a later version. Anything else would be a text under somebody's message. */
const EMOJI =
  /^(?=.*(?:[\p{Extended_Pictographic}\p{Regional_Indicator}]|\u20e3))[\p{Extended_Pictographic}\p{Emoji_Component}]{1,32}$/u;

export const isEmoji = (text: string) => EMOJI.test(text);

/** Also for the lists that arrive without their message. */
export function normalizeReactions(input: unknown): Reaction[] {
  return readList(input).flatMap((entry) => {
    const reaction = readRecord(entry);
    const emoji = readText(reaction?.emoji);
    if (!reaction || !isEmoji(emoji)) return [];
    const userIds = readTexts(reaction.userIds);
    return [{ emoji, count: readCount(reaction.count) ?? userIds.length, userIds }];
  });
}
