import type { Friendship, OwnUser, ProfileStyle, User } from './records';
import { readCount, readFields, readList, readName, readNumber, readRecord, readText } from './untrusted';

const UNKNOWN_USER: User = {
  id: '',
  username: '',
  displayName: '',
  avatarUrl: '',
  avatarOriginalUrl: '',
  bannerUrl: '',
  bgUrl: '',
  statusText: '',
  profileStyle: {},
  profileMedia: [],
  online: false,
  lastSeen: 0,
  isDev: false,
  isBot: false,
  publicKeyJwk: '',
};

/** For fields that can change but never become empty. */
const readFilledText = (input: unknown) => readText(input) || undefined;
const readFilledName = (input: unknown) => readName(input) || undefined;

/** The public fields that a partial record carries. A missing field is unknown, so it stays missing. */
export function readUserFields(input: unknown): Partial<User> {
  return readFields<User>(input, {
    id: readFilledText,
    username: readFilledName,
    displayName: readFilledName,
    avatarUrl: readText,
    avatarOriginalUrl: readText,
    bannerUrl: readText,
    bgUrl: readText,
    statusText: readText,
    profileStyle: readProfileStyle,
    // An empty slot keeps its place in the gallery.
    profileMedia: (slots) => readList(slots).map(readText),
    online: Boolean,
    lastSeen: readNumber,
    isDev: (flag) => flag === true,
    isBot: Boolean,
    publicKeyJwk: readText,
  });
}

/** Any user or room member from outside as a complete record. What it omits is taken from `known`, if that is the same person. */
export function normalizeUser(input: unknown, known?: User): User {
  const fields = readUserFields(input);
  const isSamePerson = !fields.id || fields.id === known?.id;
  const user = { ...UNKNOWN_USER, ...(isSamePerson && known), ...fields };
  return { ...user, displayName: user.displayName || user.username };
}

/** Entries without an id are dropped. */
export function normalizeUsers(input: unknown): User[] {
  return readList(input)
    .map((entry) => normalizeUser(entry))
    .filter(({ id }) => id);
}

/** The own record. Its keys can be replaced but never erased: a server may blank them in any public answer. */
export function normalizeOwnUser(input: unknown, known?: OwnUser): OwnUser {
  const user = normalizeUser(input, known);
  const fields = readRecord(input) ?? {};
  const kept = user.id === known?.id ? known : undefined;
  return {
    ...user,
    publicKeyJwk: user.publicKeyJwk || kept?.publicKeyJwk || '',
    encryptedPrivateKey: readText(fields.encryptedPrivateKey) || kept?.encryptedPrivateKey || '',
    kdfSalt: readText(fields.kdfSalt) || kept?.kdfSalt || '',
    kdfVersion: readCount(fields.kdfVersion) || kept?.kdfVersion || 0,
  };
}

/** Entries without a person are dropped. `known` supplies what the people's records omit. */
export function normalizeFriendships(input: unknown, known: readonly Friendship[]): Friendship[] {
  const people = new Map(known.map(({ user }) => [user.id, user]));
  return readList(input).flatMap((entry): Friendship[] => {
    const { friendshipId, status, user } = readRecord(entry) ?? {};
    const userId = readText(readRecord(user)?.id);
    if (!userId) return [];
    return [
      {
        friendshipId: readText(friendshipId),
        status: status === 'accepted' ? 'accepted' : 'pending',
        user: normalizeUser(user, people.get(userId)),
      },
    ];
  });
}

/** Its owner wrote it, and may have written anything. */
function readProfileStyle(input: unknown): ProfileStyle {
  const { frameId, ...style } = readRecord(input) ?? {};
  return typeof frameId === 'string' ? { ...style, frameId } : style;
}
