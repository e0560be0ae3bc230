/*
 * Turns whatever arrives as a room, a room list or a list of voice participants into complete
 * records. A single room passes through `normalizeRoom`, which lays defaults, known details and
 * the incoming fields over each other, later ones winning. `normalizeRooms` runs the same path for
 * a list, but hands over only the known peer. Nothing is kept between calls, and the last message
 * returns to its wire form.
 */
import { normalizeMessage } from './message';
import type { EarlierCode, Room, RoomType, VoiceParticipant, WireMessage, WireRoom } from './records';
import { readCount, readFields, readList, readName, readNumber, readRecord, readText } from './untrusted';
import { normalizeUser } from './user';

const TYPES = ['dm', 'text', 'voice', 'saved'] satisfies RoomType[];

/**
 * Undefined marks a field as unusable, whereas an empty text is a value and replaces a known one.
 */
const readOptionalText = (input: unknown) => (typeof input === 'string' ? input : undefined);
const readOptionalName = (input: unknown) => (typeof input === 'string' ? readName(input) : undefined);

/**
 * Shared by a room's current key fields and by its earlier epochs, so both are read alike.
 */
const CODE_READERS = {
  encryptedCode: readOptionalText,
  invitedEncryptedCode: readOptionalText,
  inviterPublicKeyJwk: readOptionalText,
};

type RoomDetails = Pick<
  Room,
  'name' | 'displayName' | 'displayAvatar' | 'createdBy' | 'memberCount' | 'pinnedMessageId' | 'pinnedBy' | 'pinnedAt'
>;

/** The details that a partial record carries. A missing field is unknown, so it stays missing. */
export function readRoomDetails(input: unknown): Partial<RoomDetails> {
  return readFields<RoomDetails>(input, {
    name: readOptionalName,
    displayName: readOptionalName,
    displayAvatar: readOptionalText,
    createdBy: readOptionalText,
    memberCount: readCount,
    // Null is a value here, unlike undefined: a record can thus say that nothing is pinned and
    // override a known pin.
    pinnedMessageId: (id) => readText(id) || null,
    pinnedBy: (id) => readText(id) || null,
    pinnedAt: (time) => readNumber(time) ?? 0,
  });
}

/**
 * Any room from outside as a complete record. What it omits is taken from `known`, except the last message,
 * which is readable there, and the keys: those of an older record may belong to another epoch.
 */
export function normalizeRoom(input: unknown, known: Partial<Room> = {}): WireRoom {
  const room = readRecord(input) ?? {};
  // A partial peer is completed from the known one; without a peer in the record, the known one
  // stays.
  const dmPeer = readRecord(room.dmPeer) ? normalizeUser(room.dmPeer, known.dmPeer) : known.dmPeer;
  // The order matters: incoming details must come last to win over the known ones.
  const details = { ...readRoomDetails(known), ...readRoomDetails(room) };
  // The values before `...details` are only fallbacks. With { name: 'A' } and no peer,
  // `displayName` becomes 'A'; a `displayName` in the details replaces it.
  return {
    id: readText(room.id),
    type: TYPES.find((type) => type === room.type) ?? known.type ?? (dmPeer ? 'dm' : 'text'),
    name: '',
    displayName: dmPeer?.displayName ?? details.name ?? '',
    displayAvatar: dmPeer?.avatarUrl ?? '',
    createdBy: '',
    memberCount: 0,
    pinnedMessageId: null,
    pinnedBy: null,
    pinnedAt: 0,
    ...details,
    ...(dmPeer && { dmPeer }),
    unreadCount: readCount(room.unreadCount) ?? known.unreadCount ?? 0,
    voiceParticipants: normalizeParticipants(room.voiceParticipants ?? known.voiceParticipants),
    lastMessage: readLastMessage(room.lastMessage),
    ...readFields<WireRoom>(room, {
      online: Boolean,
      lastSeen: readNumber,
      keyEpoch: readCount,
      ...CODE_READERS,
      secretFrom: readOptionalText,
      encryptedKeyHistory: readOptionalText,
      earlierCodes: (codes) => readList(codes).map(readEarlierCode),
      // Anything but a list must stay absent, which means that all epochs are needed. Read as an
      // empty list, it would say that none is.
      neededEpochs: (epochs) => (Array.isArray(epochs) ? epochs.flatMap((epoch) => readCount(epoch) ?? []) : undefined),
      code: readOptionalText,
    }),
  };
}

/** A whole list replaces the known one, so only the peers' partial records are completed from it. */
export function normalizeRooms(input: unknown, known: readonly Room[]): WireRoom[] {
  const peers = new Map(known.map(({ id, dmPeer }) => [id, dmPeer]));
  return readList(input).flatMap((entry) => {
    const id = readText(readRecord(entry)?.id);
    // An entry without an id is dropped, since nothing could refer to it.
    return id ? [normalizeRoom(entry, { dmPeer: peers.get(id) })] : [];
  });
}

export function normalizeParticipants(input: unknown): VoiceParticipant[] {
  return readList(input).flatMap((entry) => {
    const participant = readRecord(entry);
    if (!participant) return [];
    const socketId = readText(participant.socketId);
    // The socket id is read first because it also decides `isBot`: "bot:1" marks a bot even when
    // the flag is missing.
    return {
      socketId,
      userId: readText(participant.userId),
      username: readName(participant.username),
      displayName: readName(participant.displayName),
      avatarUrl: readText(participant.avatarUrl),
      avatarOriginalUrl: readText(participant.avatarOriginalUrl),
      frameId: readText(participant.frameId),
      // Some servers leave the flag out.
      isBot: Boolean(participant.isBot) || socketId.startsWith('bot:'),
      botStatus: readText(participant.botStatus),
      pressId: readText(participant.pressId),
      muted: Boolean(participant.muted),
      deafened: Boolean(participant.deafened),
      noiseSuppression: Boolean(participant.noiseSuppression),
      speaking: Boolean(participant.speaking),
      video: Boolean(participant.video),
      screenSharing: Boolean(participant.screenSharing),
      cameraStreamId: readText(participant.cameraStreamId),
      screenStreamId: readText(participant.screenStreamId),
    };
  });
}

function readEarlierCode(input: unknown): EarlierCode {
  // An entry without a usable epoch keeps 0; it isn't dropped.
  return { keyEpoch: 0, ...readFields<EarlierCode>(input, { keyEpoch: readCount, ...CODE_READERS }) };
}

function readLastMessage(input: unknown): WireMessage | null {
  // `normalizeMessage` makes a full record even of null, so a room without messages must be caught
  // before it.
  if (!readRecord(input)) return null;
  const message = normalizeMessage(input);
  // On the wire a reply is JSON text, so the parsed reply is packed again.
  return { ...message, replyTo: message.replyTo && JSON.stringify(message.replyTo) };
}
