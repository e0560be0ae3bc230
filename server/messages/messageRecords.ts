import type { MessageType, PollData, WireMessage } from '../../protocol/records';
import type { Server } from '../base/context';
import { notFound } from '../base/refusal';
import { type Poll, pollFor } from './polls';

/** Sealed, in characters: some 350 Cyrillic letters, where a row shows 60. */
const MAX_LISTED_TEXT = 1024;
const MAX_LISTED_MIME = 256;
/** In bytes. A large group adds its votes. */
const MAX_LISTED_POLL = 8 * 1024;
/** A second on a slow line. Fifty messages of usual length take a tenth of it. */
export const MAX_PAGE_BYTES = 256 * 1024;

export interface MessageRow {
  id: string;
  roomId: string;
  senderId: string;
  type: MessageType;
  text: string;
  fileUrl: string;
  fileName: string;
  fileSize: number;
  fileMime: string;
  duration: number;
  createdAt: number;
  editedAt: number | null;
  readAt: number | null;
  listenedAt: number | null;
  reactions: string;
  replyTo: string | null;
  forwardedFrom: string | null;
  poll: string | null;
  keyEpoch: number | null;
}

interface SenderRow {
  senderUsername: string;
  senderDisplayName: string;
  senderAvatar: string;
  senderAvatarOriginal: string;
  senderIsDev: number;
  senderIsBot: number;
  senderFrameId: string;
}

/** With the sender as the account is now, or was called last. */
const withSender = (columns: string) => `
  SELECT ${columns},
    coalesce(users.username, formerUsers.username, '') AS senderUsername,
    coalesce(users.displayName, formerUsers.displayName, '') AS senderDisplayName,
    coalesce(users.avatarUrl, '') AS senderAvatar,
    coalesce(users.avatarOriginalUrl, '') AS senderAvatarOriginal,
    coalesce(users.isDev, 0) AS senderIsDev,
    coalesce(users.isBot, formerUsers.isBot, 0) AS senderIsBot,
    coalesce(users.frameId, '') AS senderFrameId
  FROM messages LEFT JOIN users ON users.id = senderId LEFT JOIN formerUsers ON formerUsers.id = senderId`;

const MESSAGES = withSender('messages.*');

/** Without what lists don't show: reading hundreds of votes and reactions for each room would take seconds. */
const PREVIEWS = withSender(`
  messages.id, roomId, senderId, type, text, fileUrl, fileName, fileSize, fileMime, duration, createdAt, editedAt, readAt,
  listenedAt, '[]' AS reactions, NULL AS replyTo, NULL AS forwardedFrom,
  CASE WHEN octet_length(poll) <= ${MAX_LISTED_POLL} THEN poll END AS poll, keyEpoch`);

/** A place in the history of a room. */
interface Moment {
  time: number;
  id: string;
}

const BEFORE = `roomId = ? AND (createdAt, messages.id) < (?, ?) ORDER BY createdAt DESC, messages.id DESC LIMIT ?`;

/** How many messages before a moment make a page: as many as are wanted, unless they are long. One always fits. */
export function measurePage({ database }: Server, roomId: string, before: Moment, limit: number) {
  // These lengths are known without reading the texts.
  const sizes = database.all<{ size: number }>(
    `SELECT octet_length(text) + octet_length(fileName) + octet_length(reactions)
       + ifnull(octet_length(replyTo), 0) + ifnull(octet_length(poll), 0) AS size
     FROM messages WHERE ${BEFORE}`,
    roomId,
    before.time,
    before.id,
    limit + 1,
  );
  let bytes = 0;
  const end = sizes.findIndex(({ size }, index) => {
    bytes += size;
    return index === limit || (index > 0 && bytes > MAX_PAGE_BYTES);
  });
  return end < 0 ? { count: sizes.length, hasMore: false } : { count: end, hasMore: true };
}

/** A page of the room before a moment, oldest first. */
export function messagesBefore(
  server: Server,
  roomId: string,
  before: Moment,
  limit: number,
  viewerId: string,
): WireMessage[] {
  return server.database
    .all<MessageRow & SenderRow>(`${MESSAGES} WHERE ${BEFORE}`, roomId, before.time, before.id, limit)
    .map((row) => messageRecord(row, viewerId))
    .reverse();
}

/** As lists of rooms show it. */
export function newestMessage(server: Server, roomId: string, viewerId: string): WireMessage | null {
  const newest = server.database.get<MessageRow & SenderRow>(
    `${PREVIEWS} WHERE roomId = ? ORDER BY createdAt DESC, messages.id DESC LIMIT 1`,
    roomId,
  );
  return newest ? toPreview(messageRecord(newest, viewerId)) : null;
}

/**
 * Only what a list shows, since strangers can write it too. A sealed text can't be shortened here: a long one is left
 * out, as a long poll is, and the client loads the message when its row comes into sight.
 */
function toPreview(message: WireMessage): WireMessage {
  const { type, text, fileName, fileMime } = message;
  const poll = message.pollData as PollData | null;
  const lacksText = text.length > MAX_LISTED_TEXT || (type === 'poll' && !poll);
  const listed = (sealed: string, longest = MAX_LISTED_TEXT) => (sealed.length > longest ? '' : sealed);
  return {
    ...message,
    // Clients that don't load it show this as it is.
    text: lacksText && type === 'text' ? 'Длинное сообщение' : listed(text),
    fileName: listed(fileName),
    fileMime: listed(fileMime, MAX_LISTED_MIME),
    pollData: poll && { ...poll, question: listed(poll.question), options: [] },
    ...(lacksText && { lacksText }),
  };
}

/** The message as this person sees it: polls differ by their own vote. */
export function messageFor({ database }: Server, messageId: string, viewerId: string): WireMessage {
  const row = database.get<MessageRow & SenderRow>(`${MESSAGES} WHERE messages.id = ?`, messageId);
  if (!row) throw notFound('Сообщение не найдено');
  return messageRecord(row, viewerId);
}

/** Field by field: spreading a row of the driver takes longer than the query that read it. */
function messageRecord(row: MessageRow & SenderRow, viewerId: string): WireMessage {
  const { poll, keyEpoch } = row;
  return {
    id: row.id,
    roomId: row.roomId,
    senderId: row.senderId,
    senderUsername: row.senderUsername,
    senderDisplayName: row.senderDisplayName,
    senderAvatar: row.senderAvatar,
    senderAvatarOriginal: row.senderAvatarOriginal,
    type: row.type,
    text: row.text,
    fileUrl: row.fileUrl,
    fileName: row.fileName,
    fileSize: row.fileSize,
    fileMime: row.fileMime,
    duration: row.duration,
    createdAt: row.createdAt,
    editedAt: row.editedAt,
    readAt: row.readAt,
    listenedAt: row.listenedAt,
    replyTo: row.replyTo,
    forwardedFrom: row.forwardedFrom,
    senderIsDev: row.senderIsDev === 1,
    senderIsBot: row.senderIsBot === 1,
    senderFrameId: row.senderFrameId,
    isRead: row.readAt !== null,
    isListened: row.listenedAt !== null,
    reactions: JSON.parse(row.reactions),
    pollData: poll ? pollFor(JSON.parse(poll) as Poll, viewerId) : null,
    ...(keyEpoch === null ? {} : { keyEpoch }),
  };
}
