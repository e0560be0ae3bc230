import { deriveGroupRoomKey } from '../../../../protocol/crypto/derive';
import { deriveDmSharedKey } from '../../../../protocol/crypto/keyPair';
import { isUsableSecret } from '../../../../protocol/crypto/secrets';
import { isUnreadable } from '../../../../protocol/crypto/texts';
import type { Message, OwnUser, PollData, Room, WireMessage, WireRoom } from '../../../../protocol/records';
import { decryptMessageRecord, decryptPollData, isMessageUnreadable } from '../../crypto/records';
import type { Environment } from '../environment';
import { createDerivations } from './derivations';
import { isEpoch, type RoomKeyHistory } from './history';
import { createKnownSecrets } from './knownSecrets';
import { createMasterKey } from './masterKey';
import { createOwnCopies } from './ownCopies';
import { epochOf, readRecordSecrets } from './recordSecrets';

/** The fields of a room record that lead to its keys. */
export type KeyedRoom = Pick<
  Room,
  | 'id'
  | 'type'
  | 'dmPeer'
  | 'keyEpoch'
  | 'encryptedCode'
  | 'invitedEncryptedCode'
  | 'inviterPublicKeyJwk'
  | 'encryptedKeyHistory'
  | 'earlierCodes'
>;

/** A key with the epoch it belongs to: whoever seals with the one labels with the other. */
export interface RoomKey {
  key: CryptoKey;
  /** Absent for direct chats. */
  keyEpoch?: number;
}

/** Every secret of a group that this person knows. */
export interface RoomSecrets {
  current: string | null;
  earlier: RoomKeyHistory;
}

/**
 * The one store of keys of a session. It remembers room secrets by epoch, so nothing need be forgotten
 * when a room's key changes: a fresh record is enough.
 */
export interface Keyring {
  setUser(user: OwnUser | null): void;
  setMasterKey(key: CryptoKey | null): void;
  /** The master key, from the vault when it isn't in memory yet. */
  getMasterKey(): Promise<CryptoKey | null>;
  /**
   * For everything that sends texts sealed with the master key (new rooms, own copies of secrets):
   * the key stays the account's until the work is done. Throws a `Failure` when it is missing.
   */
  withMasterKey<Result>(work: (masterKey: CryptoKey) => Promise<Result>): Promise<Result>;
  /** Runs alone, while no such work goes on: for whatever replaces the master key. */
  replacingMasterKey<Result>(work: () => Promise<Result>): Promise<Result>;
  /** The current key of a room, or that of another epoch; never one for the other. */
  roomKey(room: KeyedRoom, keyEpoch?: number): Promise<RoomKey | null>;
  /** The current secret of a group, for its own epoch only. */
  resolveRoomSecret(room: KeyedRoom): Promise<string | null>;
  roomSecrets(room: KeyedRoom): Promise<RoomSecrets>;
  /** A secret that this client made and the server accepted. */
  rememberRoomSecret(roomId: string, keyEpoch: number, secret: string): void;
  /** Takes in a record as it comes from the server, before its plain `code` is dropped. */
  noteRoom(room: WireRoom): void;
  /**
   * Never fails: what cannot be read becomes a placeholder. The result's `keyEpoch` is that of the key that
   * opened it, so it also leads to the key of its file, its edits and its poll.
   * A message of a newer epoch than the record's needs a fresh record first.
   */
  decryptMessage(message: WireMessage, room: KeyedRoom | undefined): Promise<Message>;
  /** `keyEpoch` is that of the poll's message, where it is known. */
  decryptPoll(poll: PollData | string, room: KeyedRoom | undefined, keyEpoch?: number): Promise<PollData | null>;
  /** The room is gone for this person. Not for a change of its key. */
  forgetRoomKeys(roomId: string): void;
  reset(): void;
}

export interface KeyringEvents {
  /** The server refused a secret because the room has a newer key epoch: the rooms must be loaded again. */
  onRoomsOutdated(): void;
}

/** What was read of a room's record. */
interface Reading {
  roomId: string;
  done: Promise<void>;
  /** Signed out, or the room is gone: what was found concerns nobody any more. */
  isVoid?: boolean;
  /** Something didn't open: tried again once there is another key. */
  lacks?: boolean;
  /** The own copy could not be stored: tried again with the next record that comes from the server. */
  owesCopy?: boolean;
}

/** Of one room, as it has changed lately. */
const MAX_RECORDS = 4;

export function createKeyring({ server, vault }: Environment, events: KeyringEvents): Keyring {
  let user: OwnUser | null = null;
  const masterKey = createMasterKey(vault);
  const known = createKnownSecrets(vault, masterKey);
  const ownCopies = createOwnCopies(server, masterKey, () => user);
  const derivations = createDerivations();
  /** By room, and by the texts of its record: while a new one is being read, somebody may still ask with the old one. */
  const readings = new Map<string, Map<string, Reading>>();
  const running = new Set<Reading>();
  /** Secrets that very old servers keep in plain text, by room id, with the epoch of their record. */
  const plainCodes = new Map<string, { keyEpoch: number; secret: string }>();

  function setUser(next: OwnUser | null) {
    const hasOtherKey = next?.encryptedPrivateKey !== user?.encryptedPrivateKey;
    user = next;
    if (hasOtherKey) dropReadings((reading) => reading.lacks);
  }

  function setMasterKey(key: CryptoKey | null) {
    masterKey.set(key);
    // Own copies may lie under the key of before: then they are stored anew.
    dropReadings(() => true);
    if (key) void known.save();
  }

  function dropReadings(isDue: (reading: Reading) => boolean | undefined) {
    for (const roomId of readings.keys()) dropReadingsOf(roomId, isDue);
  }

  function dropReadingsOf(roomId: string, isDue: (reading: Reading) => boolean | undefined) {
    const records = readings.get(roomId);
    for (const [texts, reading] of records ?? []) if (isDue(reading)) records?.delete(texts);
  }

  function abandon(isMeant: (reading: Reading) => boolean) {
    for (const reading of running) if (isMeant(reading)) reading.isVoid = true;
  }

  /** Once for each record, whoever asks: reading an invitation also stores the own copy. */
  function read(room: KeyedRoom): Promise<void> {
    const { keyEpoch, encryptedCode, invitedEncryptedCode, inviterPublicKeyJwk, encryptedKeyHistory } = room;
    const wraps = [invitedEncryptedCode, inviterPublicKeyJwk, room.earlierCodes];
    const texts = JSON.stringify([keyEpoch, encryptedCode, encryptedKeyHistory, ...wraps]);
    const records = readings.get(room.id) ?? new Map<string, Reading>();
    readings.set(room.id, records);
    const before = records.get(texts);
    if (before) return before.done;

    const reading: Reading = { roomId: room.id, done: Promise.resolve() };
    records.set(texts, reading);
    for (const oldest of records.keys()) if (records.size > MAX_RECORDS) records.delete(oldest);
    running.add(reading);
    reading.done = takeIn(room, reading)
      // A malformed record is one without keys.
      .catch(() => undefined)
      .finally(() => running.delete(reading));
    return reading.done;
  }

  async function takeIn(room: KeyedRoom, reading: Reading) {
    const key = await masterKey.get();
    if (!key || !user) {
      dropReadingsOf(room.id, (other) => other === reading);
      return;
    }
    const owner = { masterKey: key, encryptedPrivateKey: user.encryptedPrivateKey };
    const [found] = await Promise.all([readRecordSecrets(room, owner), known.load()]);
    if (reading.isVoid) return;

    const keyEpoch = epochOf(room);
    const secret = found.current ?? known.getCurrent(room.id, keyEpoch) ?? plainCodeOf(room);
    for (const [epoch, earlier] of found.earlier) {
      if (!known.get(room.id, epoch)) known.remember(room.id, epoch, earlier);
    }
    reading.lacks = !secret || found.hasUnreadable;
    if (!secret) return;
    known.remember(room.id, keyEpoch, secret);

    const earlier = known.before(room.id, keyEpoch);
    // A server without `earlierCodes` takes no history along with a copy, and doesn't check its epoch either: each
    // needless save could put an old secret over a newer one.
    const lacksHistory = Boolean(room.earlierCodes) && [...earlier.keys()].some((epoch) => !found.inHistory.has(epoch));
    if (found.hasOwnCopy && !lacksHistory) return;
    const copy = { roomId: room.id, keyEpoch, secret, earlier, replacesUnreadable: found.hasUnreadable };
    void ownCopies.save(copy).then((outcome) => {
      reading.owesCopy = outcome === 'failed';
      if (outcome === 'outdated') events.onRoomsOutdated();
    });
  }

  /** Only where nothing better is: whoever keeps the plain code could otherwise choose the room's key. */
  function plainCodeOf(room: KeyedRoom): string | undefined {
    const code = plainCodes.get(room.id);
    if (room.encryptedCode || room.invitedEncryptedCode || code?.keyEpoch !== epochOf(room)) return undefined;
    // A code that outlived a rotation is known to whoever was removed.
    const isOutdated = [...known.before(room.id, code.keyEpoch).values()].includes(code.secret);
    return isOutdated ? undefined : code.secret;
  }

  function noteRoom(room: WireRoom) {
    if (isUsableSecret(room.code)) plainCodes.set(room.id, { keyEpoch: epochOf(room), secret: room.code });
    dropReadingsOf(room.id, (reading) => reading.owesCopy);
    if (room.type !== 'dm') void read(room);
  }

  function groupKey(roomId: string, keyEpoch: number): Promise<CryptoKey | null> {
    const secret = known.get(roomId, keyEpoch);
    if (!secret) return Promise.resolve(null);
    return derivations.derive(`${roomId}:${keyEpoch}`, secret, () => deriveGroupRoomKey(secret));
  }

  function directKey(room: KeyedRoom): Promise<CryptoKey | null> {
    // The id is the key's context: with "invite:<room>" the chat's messages would be valid wraps for that room.
    if (room.id.includes(':')) return Promise.resolve(null);
    const peerKey = room.dmPeer?.publicKeyJwk;
    return derivations.derive(room.id, JSON.stringify([user?.publicKeyJwk, peerKey]), async () => {
      const key = await masterKey.get();
      return key && deriveDmSharedKey(key, user?.encryptedPrivateKey, peerKey, room.id);
    });
  }

  async function roomKey(room: KeyedRoom, wantedEpoch?: number): Promise<RoomKey | null> {
    if (room.type === 'dm') {
      const key = await directKey(room);
      return key && { key };
    }
    await read(room);
    const keyEpoch = isEpoch(wantedEpoch) ? wantedEpoch : epochOf(room);
    const key = await groupKey(room.id, keyEpoch);
    return key && { key, keyEpoch };
  }

  async function roomSecrets(room: KeyedRoom): Promise<RoomSecrets> {
    if (room.type === 'dm') return { current: null, earlier: new Map() };
    await read(room);
    const keyEpoch = epochOf(room);
    return { current: known.get(room.id, keyEpoch) ?? null, earlier: known.before(room.id, keyEpoch) };
  }

  /** With the key of its epoch, or else with whichever key of the room opens it. */
  async function openWithRoomKeys<Content>(
    room: KeyedRoom | undefined,
    epoch: number | undefined,
    open: (key: CryptoKey | null) => Promise<Content>,
    isLocked: (content: Content) => boolean,
  ): Promise<{ content: Content; keyEpoch?: number }> {
    if (!room || room.type === 'dm') return { content: await open(room ? await directKey(room) : null) };

    await read(room);
    let locked: { content: Content } | null = null;
    for (const keyEpoch of epochsToTry(epoch, epochOf(room), known.epochs(room.id))) {
      const key = await groupKey(room.id, keyEpoch);
      if (!key) continue;
      const content = await open(key);
      if (!isLocked(content)) return { content, keyEpoch };
      locked ??= { content };
    }
    return locked ?? { content: await open(null) };
  }

  async function decryptMessage(message: WireMessage, room: KeyedRoom | undefined): Promise<Message> {
    const open = (key: CryptoKey | null) => decryptMessageRecord(key, message);
    const { content, keyEpoch } = await openWithRoomKeys(room, message.keyEpoch, open, isMessageUnreadable);
    return keyEpoch ? { ...content, keyEpoch } : content;
  }

  async function decryptPoll(poll: PollData | string, room: KeyedRoom | undefined, epoch?: number) {
    const open = (key: CryptoKey | null) => decryptPollData(key, poll);
    const { content } = await openWithRoomKeys(room, epoch, open, (opened) => isUnreadable(opened?.question ?? ''));
    return content;
  }

  function forgetRoomKeys(roomId: string) {
    readings.delete(roomId);
    abandon((reading) => reading.roomId === roomId);
    plainCodes.delete(roomId);
    derivations.forget(roomId);
    known.forget(roomId);
  }

  function reset() {
    user = null;
    masterKey.set(null);
    readings.clear();
    abandon(() => true);
    plainCodes.clear();
    derivations.reset();
    known.reset();
  }

  return {
    setUser,
    setMasterKey,
    getMasterKey: masterKey.get,
    withMasterKey: masterKey.use,
    replacingMasterKey: masterKey.replace,
    roomKey,
    resolveRoomSecret: async (room) => (await roomSecrets(room)).current,
    roomSecrets,
    rememberRoomSecret: known.remember,
    noteRoom,
    decryptMessage,
    decryptPoll,
    forgetRoomKeys,
    reset,
  };
}

/** A message without a label was sealed by an older client: most likely with the newest key or the first one. */
function epochsToTry(own: number | undefined, current: number, known: number[]): Set<number> {
  const newestFirst = [...known].sort((a, b) => b - a);
  return new Set([isEpoch(own) ? own : current, 1, ...newestFirst]);
}
