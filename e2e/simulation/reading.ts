/*
 * Compares what one page shows with what the server stores and what the ledger says was written. A
 * look begins with the connection and the room list, then goes through each room: its messages,
 * their order, what may be missing, the preview and the open view. Any mismatch is thrown as a
 * Problem, and the caller may look again later, since a page can lag behind. Reading also writes:
 * it ties ledger entries to message ids and marks files as opened, so later looks build on earlier
 * ones.
 */
import type { Message, Room, WireRoom } from '../../protocol/records';
import { isMessageUnreadable } from '../../src/core/crypto/records';
import { hasBeenThere, isEntitled, isOfPresentStay, type SealedMessage } from './entitlement';
import { findWritten, type Ledger, SECRET_WORD, type Written } from './ledger';
import { Problem } from './problem';
import { requireSoundSecrets } from './secrets';
import { isMember, type Seat, type Town } from './town';

interface StoredMessage extends SealedMessage {
  id: string;
}

/** Fields of the live room list that a fresh one must repeat. */
const LISTED_FIELDS = [
  'displayName',
  'createdBy',
  'memberCount',
  'unreadCount',
  'keyEpoch',
  'pinnedMessageId',
] as const satisfies (keyof Room)[];

/** Throws when this page shows anything else than what its owner is entitled to. */
export async function lookAround(town: Town, ledger: Ledger, seat: Seat): Promise<void> {
  const { connected, roomsPhase, friendsPhase, rooms, unsentCount } = seat.session.store.getState();
  if (!connected || roomsPhase !== 'ready' || friendsPhase !== 'ready') throw new Problem('is not connected');
  // While something is on its way, the comparisons below would find differences that mean nothing.
  if (unsentCount + seat.session.uploads.getState().length > 0) throw new Problem('still sends something');

  const answer = await seat.device.environment.server.apiFetch<{ rooms: WireRoom[] }>('/api/rooms');
  // Rooms are compared both ways: here those that the page has too many, in the loop those that it
  // lacks.
  const strays = rooms.filter(({ id }) => answer.rooms.every((room) => room.id !== id));
  if (strays.length > 0) throw new Problem(`still shows ${strays.map(({ displayName }) => displayName)}`);

  for (const fresh of answer.rooms) {
    const listed = rooms.find(({ id }) => id === fresh.id);
    if (!listed) throw new Problem(`does not list ${fresh.displayName}`);
    for (const field of LISTED_FIELDS) {
      if (listed[field] === fresh[field]) continue;
      throw new Problem(`shows ${field} ${listed[field]} instead of ${fresh[field]} for ${fresh.displayName}`);
    }
    requireNewKeys(seat, fresh);
    await readRoom(town, ledger, seat, listed);
  }
  for (const written of ledger.values()) {
    // Once its room is gone from the list, an entry from this seat that was never read can't be
    // demanded any more.
    const isLeft = written.seat === seat && answer.rooms.every(({ id }) => id !== written.roomId);
    // Drafts go with their room.
    if (isLeft && !written.messageId) written.fate = 'unsure';
  }
  await requireSoundSecrets(town, seat);
}

/** Whoever was removed knows the old key. */
function requireNewKeys(
  { name, removals, session }: Seat,
  { id, displayName, createdBy, keyEpoch = 1 }: WireRoom,
): void {
  // A room without an epoch counts as epoch 1. A removal noted at epoch 3 is settled as soon as
  // the room shows 4 or more.
  const isOwed = removals.some((removal) => removal.roomId === id && keyEpoch <= removal.keyEpoch);
  // The debt is demanded only from the creator's page.
  const manages = createdBy === session.store.getState().user?.id;
  if (isOwed && manages) throw new Problem(`has not changed the key of ${displayName} (${name})`);
}

async function readRoom(town: Town, ledger: Ledger, seat: Seat, room: Room): Promise<void> {
  const { messages } = await seat.session.loadMessages(room.id, { limit: 200 });
  // The id settles the order of messages with the same time; without it, equal times could come
  // back in any order.
  const stored = town.server.rows<StoredMessage>(
    'SELECT id, roomId, keyEpoch, createdAt FROM messages WHERE roomId = ? ORDER BY createdAt, id',
    room.id,
  );
  // Must come first: once the ids agree in number and order, a message and its stored row can be
  // paired by index.
  requireSame('the messages', idsOf(messages), idsOf(stored), room);
  for (const [index, message] of messages.entries()) {
    const sealed = stored[index];
    if (sealed) await readMessage(town, ledger, seat, room, message, sealed);
  }
  // Follows the reading of all messages, because that ties entries to message ids, by which this
  // check and the next one find them.
  requireOrder(ledger, messages, room);
  for (const written of ledger.values()) {
    if (written.roomId === room.id) requireKept(written, seat, messages, room);
  }

  const seen = (list: (Message | undefined)[]) => list.map((message) => asSeenBy(town, seat, message));
  // As a row does that comes into sight.
  await seat.session.completePreview(room.id);
  // Taken from the store again, since the preview may have been completed after the list above was
  // read. In an empty room both sides become undefined and agree.
  const listed = seat.session.store.getState().rooms.find(({ id }) => id === room.id);
  requireSame('the preview', seen([asListed(listed?.lastMessage)]), seen([asListed(messages.at(-1))]), room);
  const { open } = seat.session.store.getState();
  if (open?.roomId !== room.id) return;
  if (open.phase !== 'ready') throw new Problem(`does not open ${room.displayName}`);
  // A page that has more to load is compared with the newest messages only: if it holds 50 of 120,
  // with the last 50.
  const loaded = open.hasMore ? messages.slice(-open.messages.length) : messages;
  requireSame('the open room', seen(open.messages), seen(loaded), room);
}

/** Lists need neither quotes, origins, reactions nor the answers of a poll. */
function asListed(message: Message | null | undefined): Message | undefined {
  if (!message) return undefined;
  const { pollData } = message;
  return {
    ...message,
    replyTo: null,
    forwardedFrom: null,
    reactions: [],
    pollData: pollData && { ...pollData, options: [] },
    lacksText: false,
  };
}

/**
 * Marks tell authors that they have been read: nobody sees them at the messages of others. And nobody hears of the new
 * names of those who have left.
 */
function asSeenBy(town: Town, { name }: Seat, message: Message | undefined): Partial<Message> | undefined {
  if (!message) return undefined;
  const isOwn = message.senderId === town.citizens.get(name)?.id;
  const hasLeft = !isMember(town, message.roomId, message.senderId);
  // Both sides of a comparison pass through here, so a field set to a fixed value drops out of it.
  return {
    ...message,
    ...(isOwn ? {} : { isRead: false, readAt: 0 }),
    ...(hasLeft ? { senderDisplayName: '' } : {}),
  };
}

function requireSame(what: string, shown: unknown, expected: unknown, { displayName }: Room): void {
  const difference = findDifference(shown, expected);
  if (difference) throw new Problem(`shows ${what} in ${displayName} wrongly: ${difference}`);
}

/** The first place where two records differ. */
function findDifference(shown: unknown, expected: unknown, path = ''): string | null {
  // Anything that isn't an object must be strictly equal. Lists count as records with their
  // indexes as names, so a wrong id in the first message is reported under "/0/id".
  if (!isRecord(shown) || !isRecord(expected)) {
    return shown === expected ? null : `${path} is ${JSON.stringify(shown)} instead of ${JSON.stringify(expected)}`;
  }
  // Takes the names of both sides, so that extra fields and longer lists are found too. A missing
  // field equals one that is undefined.
  for (const name of new Set([...Object.keys(shown), ...Object.keys(expected)])) {
    const difference = findDifference(shown[name], expected[name], `${path}/${name}`);
    if (difference) return difference;
  }
  return null;
}

const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null;

async function readMessage(
  town: Town,
  ledger: Ledger,
  seat: Seat,
  room: Room,
  message: Message,
  sealed: SealedMessage,
): Promise<void> {
  const { keyEpoch } = sealed;
  const userId = town.citizens.get(seat.name)?.id ?? '';
  const where = `${room.displayName} of epoch ${keyEpoch}`;
  if (isMessageUnreadable(message)) {
    // A file keeps the key with which it left its page, though others may have joined since.
    const mayLackKey = message.fileUrl && keyEpoch && !isOfPresentStay(town, room.id, userId, keyEpoch);
    // Somebody whose stay began at epoch 4 may meet a file of epoch 3 that arrived later. The time
    // entitles them to it, the epoch doesn't, so the missing key is forgiven; for a text it would
    // be a problem.
    if (isEntitled(town, userId, sealed) && !mayLackKey) throw new Problem(`cannot read a message in ${where}`);
    return;
  }
  // Being able to read too much is as wrong as too little. Past stays count here: one from epoch 2
  // to 4 covers 2, 3 and 4, but not 5. Direct chats have no epoch and skip this.
  if (keyEpoch !== null && !hasBeenThere(town, room.id, userId, keyEpoch)) {
    throw new Problem(`reads "${message.text}" in ${where}, when its owner was not there`);
  }
  const written = findWritten(ledger, message);
  if (!written || written.roomId !== room.id || written.authorId !== message.senderId) {
    throw new Problem(`reads "${message.text}" in ${where}, which nobody wrote there`);
  }
  if (written.fate === 'refused') throw new Problem(`reads "${message.text}", which was refused`);
  // The first reading fixes the id, and the check below compares with it. If #17 was first read in
  // one message and then turns up in another, it was delivered twice.
  written.messageId ??= message.id;
  written.sealed = sealed;
  if (written.messageId !== message.id) throw new Problem(`reads "${message.text}" twice`);
  if (!written.texts.includes(message.text)) {
    throw new Problem(`reads "${message.text}" instead of "${written.texts.join('" or "')}"`);
  }
  // Each seat opens a file once, as later looks would only repeat the work.
  if (written.file && !seat.openedFiles.has(message.id)) await openFile(seat, message, written.file);
}

async function openFile(seat: Seat, message: Message, file: NonNullable<Written['file']>): Promise<void> {
  const lease = await seat.session.openFile(message);
  // The bytes are copied before the lease is given back. Without a blob they are empty, which
  // differs from any file that has content.
  const bytes = new Uint8Array((await lease.blob?.arrayBuffer()) ?? []);
  lease.release();
  const isSame = message.fileName === file.name && Buffer.compare(bytes, file.bytes) === 0;
  if (!isSame) throw new Problem(`opens ${file.name} as something else`);
  seat.openedFiles.add(message.id);
}

/** What was sent stands in its room, once; what could not be sent has returned to its writer. */
function requireKept(written: Written, seat: Seat, messages: Message[], { displayName }: Room): void {
  const { fate, messageId, number } = written;
  // An entry that was never read has no id yet, and so counts as not there.
  const isThere = messages.some(({ id }) => id === messageId);
  if (fate === 'erased' && isThere) throw new Problem(`still shows #${number}, which was erased`);
  if (fate !== 'sent' || isThere) return;
  // A message that has been read once can't have gone back to the draft, so its absence is a loss
  // on every page.
  if (messageId) throw new Problem(`misses #${number} in ${displayName}`);
  // Other pages can't know what became of it; only the one where it was written holds the draft or
  // the notice.
  if (written.seat !== seat) return;
  const draft = seat.session.drafts.store.getState()[written.roomId]?.text ?? '';
  // Only a typed text can return to its draft. Of all else a notice tells.
  const isTyped = !written.file && !written.copyOf;
  const isBack = isTyped
    ? draft.includes(`${SECRET_WORD} ${number}`)
    : seat.notices.some((notice) => notice.startsWith('Не отправлено'));
  // If #17 was typed and is missing, the draft must hold its words again. If nothing disturbed the
  // sending, even that is no excuse.
  if (written.isSure || !isBack) throw new Problem(`lost #${number} in ${displayName}`);
}

/** Texts from one device arrive as they were written. */
function requireOrder(ledger: Ledger, messages: Message[], { displayName }: Room): void {
  const last = new Map<Seat, number>();
  for (const message of messages) {
    const written = findWritten(ledger, message);
    if (!written || message.type !== 'text') continue;
    const { seat, number } = written;
    // Numbers begin at 1, so 0 lets the first text of a seat pass. From one seat 12 before 15 is
    // fine and 15 before 12 is not, while texts from other seats may stand between.
    const before = last.get(seat) ?? 0;
    if (before > number) throw new Problem(`reads #${number} after #${before} in ${displayName}`);
    last.set(seat, number);
  }
}

const idsOf = (messages: { id: string }[]) => messages.map(({ id }) => id);
