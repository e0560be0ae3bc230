import { deriveGroupRoomKey } from '../../../../protocol/crypto/derive';
import { deriveDmSharedKey, inviteContext, openPublicKey } from '../../../../protocol/crypto/keyPair';
import { computeSafetyNumber } from '../../../../protocol/crypto/safetyNumber';
import { isSealed, isUnreadable } from '../../../../protocol/crypto/texts';
import { MAX_KEY_PROOF } from '../../../../protocol/limits';
import type { Message, OwnUser, PollData, WireMessage, WireRoom } from '../../../../protocol/records';
import { readText } from '../../../../protocol/untrusted';
import { decryptMessageRecord, decryptPollData, isMessageUnreadable } from '../../crypto/records';
import { Failure } from '../../failure';
import type { Environment } from '../environment';
import { createDerivations } from './derivations';
import { isEpoch, type RoomKeyHistory } from './history';
import { createKnownSecrets } from './knownSecrets';
import { createLastingKinds } from './lastingKinds';
import { createMasterKey } from './masterKey';
import { createOwnCopies } from './ownCopies';
import { createRecordImports } from './recordImports';
import { epochOf, type KeyedRoom } from './recordSecrets';
import { createSecretTrials } from './secretTrials';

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
  /**
   * The current key of a room, or that of another epoch; never one for the other.
   * Throws a `Failure` for a room that the server calls something else than before.
   */
  roomKey(room: KeyedRoom, keyEpoch?: number): Promise<RoomKey | null>;
  /** The current secret of a group, for its own epoch only, to hand to other members. That of notes to oneself never. */
  resolveRoomSecret(room: KeyedRoom): Promise<string | null>;
  /** Whether other members may get its secret: not if it is a direct chat or the saved notes, whatever the server says. */
  isGroup(room: KeyedRoom): boolean;
  roomSecrets(room: KeyedRoom): Promise<RoomSecrets>;
  /** A secret that this client made and the server accepted. */
  rememberRoomSecret(roomId: string, keyEpoch: number, secret: string): void;
  /** Learns the secrets in a record as it comes from the server, before its plain `code` is dropped. */
  importRoom(room: WireRoom): void;
  /**
   * Never fails: what cannot be read becomes a placeholder. The result's `keyEpoch` is that of the key that
   * opened it, so it also leads to the key of its file, its edits and its poll.
   * A message of a newer epoch than the record's needs a fresh record first.
   */
  decryptMessage(message: WireMessage, room: KeyedRoom | undefined): Promise<Message>;
  /** `keyEpoch` is that of the poll's message, where it is known. */
  decryptPoll(poll: PollData | string, room: KeyedRoom | undefined, keyEpoch?: number): Promise<PollData | null>;
  /** What both people of a direct chat compare, or "" without a usable key on either side. */
  safetyNumber(peerPublicKeyJwk: string): Promise<string>;
  /** The room is gone for this person. Not for a change of its key. */
  forgetRoomKeys(roomId: string): void;
  reset(): void;
}

export interface KeyringEvents {
  /** The server refused a secret because the room has a newer key epoch: the rooms must be loaded again. */
  onRoomsOutdated(): void;
}

export function createKeyring({ server, storage, vault }: Environment, events: KeyringEvents): Keyring {
  let user: OwnUser | null = null;
  const getUser = () => user;
  const masterKey = createMasterKey(vault);
  const known = createKnownSecrets(vault, masterKey);
  const ownCopies = createOwnCopies(server, masterKey, getUser);
  const kinds = createLastingKinds(storage);
  const trials = createSecretTrials(server);
  const imports = createRecordImports({ masterKey, known, kinds, ownCopies, trials, getUser, ...events });
  const derivations = createDerivations();

  function setUser(next: OwnUser | null) {
    if (next?.id !== user?.id) kinds.load(next?.id);
    user = next;
  }

  function setMasterKey(key: CryptoKey | null) {
    masterKey.set(key);
    if (key) void known.save();
  }

  function groupKey(roomId: string, keyEpoch: number): Promise<CryptoKey | null> {
    const secret = known.get(roomId, keyEpoch);
    if (!secret) return Promise.resolve(null);
    return derivations.derive(`${roomId}:${keyEpoch}`, secret, () => deriveGroupRoomKey(secret));
  }

  function directKey(room: KeyedRoom): Promise<CryptoKey | null> {
    // The id is the key's context: with that of an invitation, the chat's messages would be valid wraps for a room.
    if (room.id.startsWith(inviteContext(''))) return Promise.resolve(null);
    const peerKey = room.dmPeer?.publicKeyJwk;
    return derivations.derive(room.id, JSON.stringify([user?.publicKeyJwk, peerKey]), async () => {
      const key = await masterKey.get();
      return key && deriveDmSharedKey(key, user?.encryptedPrivateKey, peerKey, room.id);
    });
  }

  async function roomKey(room: KeyedRoom, wantedEpoch?: number): Promise<RoomKey | null> {
    if (room.type !== 'dm') await imports.importRecord(room);
    const disguise = kinds.describeDisguise(room);
    if (disguise) throw new Failure(disguise);
    if (room.type === 'dm') {
      const key = await directKey(room);
      return key && { key };
    }
    const keyEpoch = isEpoch(wantedEpoch) ? wantedEpoch : epochOf(room);
    const key = await groupKey(room.id, keyEpoch);
    return key && { key, keyEpoch };
  }

  async function roomSecrets(room: KeyedRoom): Promise<RoomSecrets> {
    if (room.type === 'dm') return { current: null, earlier: new Map() };
    await imports.importRecord(room);
    const keyEpoch = epochOf(room);
    return { current: known.get(room.id, keyEpoch) ?? null, earlier: known.before(room.id, keyEpoch) };
  }

  function isGroup(room: KeyedRoom) {
    return room.type !== 'dm' && room.type !== 'saved' && !kinds.isDisguised(room);
  }

  async function resolveRoomSecret(room: KeyedRoom) {
    const { current } = await roomSecrets(room);
    // What the server offers as a group may have the secret of the notes.
    return current && isGroup(room) && !known.isPersonal(current) ? current : null;
  }

  /** The own half comes from the private key: the server could name any public key as this person's. */
  async function safetyNumber(peerPublicKeyJwk: string) {
    const ownKey = await openPublicKey(await masterKey.get(), user?.encryptedPrivateKey);
    return computeSafetyNumber(ownKey, peerPublicKeyJwk);
  }

  /** With the key of its epoch, or else with whichever key of the room opens it. */
  async function openWithRoomKeys<Content>(
    room: KeyedRoom | undefined,
    epoch: number | undefined,
    open: (key: CryptoKey | null) => Promise<Content>,
    isLocked: (content: Content) => boolean,
    authorId?: string,
  ): Promise<{ content: Content; keyEpoch?: number }> {
    if (!room || room.type === 'dm') {
      return { content: await open(room && !kinds.isDisguised(room) ? await directKey(room) : null) };
    }

    await imports.importRecord(room, { authorId });
    // Whoever chose the key of a room in disguise could also write in it, in anybody's name.
    if (kinds.isDisguised(room)) return { content: await open(null) };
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
    const authorId = provesKey(message) ? message.senderId : '';
    const { content, keyEpoch } = await openWithRoomKeys(room, message.keyEpoch, open, isMessageUnreadable, authorId);
    return keyEpoch ? { ...content, keyEpoch } : content;
  }

  async function decryptPoll(poll: PollData | string, room: KeyedRoom | undefined, epoch?: number) {
    const open = (key: CryptoKey | null) => decryptPollData(key, poll);
    const { content } = await openWithRoomKeys(room, epoch, open, (opened) => isUnreadable(opened?.question ?? ''));
    return content;
  }

  function forgetRoomKeys(roomId: string) {
    imports.forget(roomId);
    derivations.forget(roomId);
    known.forget(roomId);
  }

  function importRoom(room: WireRoom) {
    // A group is known by its secret only: what seems to be one may still turn out to be the notes.
    if (room.type === 'dm' || room.type === 'saved') kinds.note(room);
    imports.importFromServer(room);
  }

  function reset() {
    setUser(null);
    masterKey.set(null);
    imports.reset();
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
    resolveRoomSecret,
    isGroup,
    roomSecrets,
    rememberRoomSecret: known.remember,
    importRoom,
    decryptMessage,
    decryptPoll,
    safetyNumber,
    forgetRoomKeys,
    reset,
  };
}

/** Whether the server may give it out for a trial of the group's secret. */
function provesKey(message: WireMessage): boolean {
  // Not every server sends both.
  const [text, fileName] = [readText(message.text), readText(message.fileName)];
  return isSealed(fileName || text) && Math.max(text.length, fileName.length) <= MAX_KEY_PROOF;
}

/** A message without a label was sealed by an older client: most likely with the newest key or the first one. */
function epochsToTry(own: number | undefined, current: number, known: number[]): Set<number> {
  const newestFirst = [...known].sort((a, b) => b - a);
  return new Set([isEpoch(own) ? own : current, 1, ...newestFirst]);
}
