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
import type { KeyedRoom, Keyring, RoomKey, RoomSecrets } from '../keyring';
import { createDerivations } from './derivations';
import { isEpoch } from './history';
import { createKnownSecrets } from './knownSecrets';
import { createLastingKinds } from './lastingKinds';
import { createMasterKey } from './masterKey';
import { createOwnCopies } from './ownCopies';
import { createRecordImports } from './recordImports';
import { epochOf } from './recordSecrets';
import { createSecretTrials } from './secretTrials';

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
    const secret = known.getUsable(roomId, keyEpoch);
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
