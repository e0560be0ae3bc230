import { isPersonalSecret, isUsableSecret, markPersonal } from '../../../../protocol/crypto/secrets';
import type { OwnUser, WireRoom } from '../../../../protocol/records';
import { BoundedCache } from '../../tools/boundedCache';
import type { KeyedRoom } from '../keyring';
import type { KnownSecrets } from './knownSecrets';
import type { LastingKinds } from './lastingKinds';
import type { MasterKey } from './masterKey';
import type { OwnCopies, OwnCopy } from './ownCopies';
import { epochOf, type RecordSecrets, readRecordSecrets } from './recordSecrets';
import type { SecretTrials } from './secretTrials';
import type { WrapOwner } from './wraps';

interface RecordImportParts {
  masterKey: MasterKey;
  known: KnownSecrets;
  kinds: LastingKinds;
  ownCopies: OwnCopies;
  trials: SecretTrials;
  getUser(): OwnUser | null;
  /** The server refused a secret because the room has a newer key epoch: the rooms must be loaded again. */
  onRoomsOutdated(): void;
}

interface RecordImport {
  /** With other keys it is tried again: more may open, and own copies may have to be stored anew. */
  keys: WrapOwner;
  done: Promise<void>;
  /** The own copy could not be stored: tried again with the next record that comes from the server. */
  isCopyMissing?: boolean;
  /** Too little has been written to prove the secret, or to speak against it. */
  isOnTrial?: boolean;
  /** Whose messages this device has seen that can prove a secret. A trial can end differently only once somebody else has written. */
  authors: Set<string>;
}

/** Of one room, as it has changed lately. */
const MAX_RECORDS = 4;

/** Learns the secrets of groups from their records, and stores this person's own copy of each on the server. */
export function createRecordImports(parts: RecordImportParts) {
  const { masterKey, known, kinds, ownCopies, trials, getUser } = parts;
  /** By room, and by the texts of its record: while a new one is imported, somebody may still ask with the old one. */
  const imports = new Map<string, BoundedCache<string, RecordImport>>();
  /** Secrets that very old servers keep in plain text, by room id, with the epoch of their record. */
  const plainCodes = new Map<string, { keyEpoch: number; secret: string }>();

  /** Once for each record, whoever asks: importing an invitation also stores the own copy. */
  async function importRecord(room: KeyedRoom, { isFromServer = false, authorId = '' } = {}): Promise<void> {
    const ofRoom = imports.get(room.id) ?? new BoundedCache<string, RecordImport>({ maxEntries: MAX_RECORDS });
    imports.set(room.id, ofRoom);
    const key = await masterKey.get();
    const user = getUser();
    if (!key || !user) return;

    const keys = { masterKey: key, encryptedPrivateKey: user.encryptedPrivateKey };
    const texts = textsOf(room);
    const earlier = ofRoom.get(texts);
    const authors = earlier?.authors ?? new Set();
    const isNewAuthor = authorId !== '' && !authors.has(authorId);
    if (isNewAuthor) authors.add(authorId);
    const isRetried = (isFromServer && earlier?.isCopyMissing) || (isNewAuthor && earlier?.isOnTrial);
    if (earlier && hasSameKeys(earlier.keys, keys) && !isRetried) return earlier.done;

    const current: RecordImport = { keys, done: Promise.resolve(), authors };
    ofRoom.set(texts, current);
    // Signed out, or the room is gone: what is found concerns nobody any more.
    const isCancelled = () => imports.get(room.id) !== ofRoom;
    // A malformed record is one without keys.
    current.done = importSecrets(room, current, isCancelled).catch(() => undefined);
    return current.done;
  }

  async function importSecrets(room: KeyedRoom, current: RecordImport, isCancelled: () => boolean) {
    const [found] = await Promise.all([readRecordSecrets(room, current.keys), known.load()]);
    if (isCancelled()) return;

    const keyEpoch = epochOf(room);
    for (const [epoch, earlier] of found.earlier) {
      if (!known.get(room.id, epoch)) known.remember(room.id, epoch, earlier);
    }
    if (room.neededEpochs) known.keepNeeded(room.id, room.neededEpochs);
    known.placeUndated(room.id);
    const secret = chooseSecret(room, found.current);
    if (!secret) {
      if (room.invitedEncryptedCode && room.secretFrom !== undefined) void ownCopies.refuseWrap(room);
      return;
    }
    // Also on a device that has never seen this room: the secret itself tells that these are the notes.
    kinds.note(isPersonalSecret(secret) ? { id: room.id, type: 'saved' } : room);
    known.remember(room.id, keyEpoch, secret);

    const earlier = known.before(room.id, keyEpoch);
    // A server without `earlierCodes` takes no history along with a copy, and doesn't check its epoch either: each
    // needless save could put an old secret over a newer one.
    const lacksHistory = Boolean(room.earlierCodes) && [...earlier.keys()].some((epoch) => !found.inHistory.has(epoch));
    if (found.hasOwnCopy && found.current === secret && !lacksHistory) return;
    const copy = { roomId: room.id, keyEpoch, secret, earlier, replacesUnreadable: found.hasUnreadable };
    const authorsBefore = current.authors.size;
    const keeping = found.hasOwnCopy || !needsProof(room) ? ownCopies.save(copy) : keepIfRight(room, found, copy);
    void keeping.then((outcome) => {
      current.isOnTrial = outcome === 'on trial';
      // Somebody else has written, too late for this trial.
      const isOutdated = current.isOnTrial && current.authors.size > authorsBefore;
      current.isCopyMissing = outcome === 'failed' || isOutdated;
      if (isOutdated) void importRecord(room, { isFromServer: true });
      if (outcome === 'outdated') parts.onRoomsOutdated();
    });
  }

  /** Once there is an own copy, only the owner can replace it. */
  async function keepIfRight(room: KeyedRoom, found: RecordSecrets, copy: OwnCopy) {
    const verdict = await trials.judge(room, copy.secret).catch(() => 'failed');
    if (verdict === 'right' || (verdict === 'open' && !room.secretFrom)) return ownCopies.save(copy);
    if (verdict === 'open') return 'on trial';
    if (verdict === 'failed') return verdict;
    const isDoubtful = verdict === 'doubtful';
    const outcome = room.invitedEncryptedCode ? await ownCopies.refuseWrap(room, isDoubtful) : 'kept';
    if (outcome === 'refused' && found.current === copy.secret) {
      known.withdraw(room.id, copy.keyEpoch, copy.secret, isDoubtful);
    }
    return outcome === 'failed' ? 'failed' : 'on trial';
  }

  /** Only the owner's word counts without one. Servers that don't name the giver take no refusal either. */
  function needsProof({ type, secretFrom, createdBy }: KeyedRoom): boolean {
    return type !== 'saved' && secretFrom !== undefined && secretFrom !== createdBy;
  }

  function chooseSecret(room: KeyedRoom, found: string | null): string | undefined {
    const secrets = [found, known.get(room.id, epochOf(room)), plainCodeOf(room)].filter((secret) => secret != null);
    // The server can put the copy of the notes' secret into the record of a group.
    if (kinds.isGroup(room.id)) return secrets.find((secret) => !known.isPersonal(secret));
    const possible = secrets.filter((secret) => room.type !== 'saved' || !isOfGroup(secret));
    // Once this device knows the secret of the notes, the server can't offer the copy of another one in its place.
    const secret = known.hasPersonal(room.id) ? possible.find(known.isPersonal) : possible[0];
    // Earlier clients didn't mark it.
    return secret && (room.type === 'saved' || known.isPersonal(secret)) ? markPersonal(secret) : secret;
  }

  /** The server holds the own copies of all secrets, and could offer one that others know for new notes. */
  function isOfGroup(secret: string): boolean {
    return known.roomsWith(secret).some(kinds.isGroup);
  }

  /** Only where nothing better is: whoever keeps the plain code could otherwise choose the room's key. */
  function plainCodeOf(room: KeyedRoom): string | undefined {
    const code = plainCodes.get(room.id);
    if (room.encryptedCode || room.invitedEncryptedCode || code?.keyEpoch !== epochOf(room)) return undefined;
    // A code that outlived a rotation is known to whoever was removed.
    const isOutdated = [...known.before(room.id, code.keyEpoch).values()].includes(code.secret);
    return isOutdated ? undefined : code.secret;
  }

  function importFromServer(room: WireRoom) {
    if (isUsableSecret(room.code)) plainCodes.set(room.id, { keyEpoch: epochOf(room), secret: room.code });
    if (room.type !== 'dm') void importRecord(room, { isFromServer: true });
  }

  function forget(roomId: string) {
    imports.delete(roomId);
    plainCodes.delete(roomId);
  }

  function reset() {
    imports.clear();
    plainCodes.clear();
    trials.reset();
  }

  return { importRecord, importFromServer, forget, reset };
}

/** All that the secrets of a record follow from. */
function textsOf(room: KeyedRoom): string {
  const { type, keyEpoch, encryptedCode, encryptedKeyHistory, invitedEncryptedCode, inviterPublicKeyJwk } = room;
  const wraps = [invitedEncryptedCode, inviterPublicKeyJwk, room.earlierCodes];
  return JSON.stringify([type, keyEpoch, encryptedCode, encryptedKeyHistory, ...wraps]);
}

function hasSameKeys(one: WrapOwner, other: WrapOwner): boolean {
  return one.masterKey === other.masterKey && one.encryptedPrivateKey === other.encryptedPrivateKey;
}
