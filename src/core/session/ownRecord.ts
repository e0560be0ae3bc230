import { openSealed } from '../../../protocol/crypto/texts';
import type { OwnUser, User } from '../../../protocol/records';
import { Failure, ServerRefusal } from '../failure';
import type { ServerAccess } from '../server/serverAccess';
import { mayStillSucceed } from './retries';
import type { OwnRecordAnswer } from './session';
import type { SessionContext } from './sessionContext';

/** What a server tells of an account. */
export type OwnRecord = Partial<OwnUser> & Pick<OwnUser, 'id'>;

/** The account as the server has it now. Not every server puts the own keys into it, or tells anything. */
export async function fetchOwnUser(server: ServerAccess, userId = ''): Promise<OwnRecord> {
  try {
    const { user } = await server.apiFetch<{ user?: OwnRecord }>(`/api/users/${encodeURIComponent(userId)}`);
    if (user?.id === userId) return user;
  } catch (error) {
    const isSignedOut = error instanceof ServerRefusal && error.status === 401;
    if (mayStillSucceed(error) || isSignedOut) throw error;
  }
  return { id: userId };
}

export function hasOwnKeys(answer: OwnRecord): boolean {
  return Boolean(answer.encryptedPrivateKey);
}

/** The private key's text, or null when this master key doesn't open it. */
export async function openPrivateKey(masterKey: CryptoKey, user: OwnRecord): Promise<string | null> {
  const text = await openSealed(masterKey, user.encryptedPrivateKey);
  try {
    JSON.parse(text ?? '');
    return text;
  } catch {
    return null;
  }
}

export async function canOpenPrivateKey(masterKey: CryptoKey, user: OwnRecord): Promise<boolean> {
  return (await openPrivateKey(masterKey, user)) !== null;
}

/** For requests that only a signed-in person can make. */
export function requireOwnId({ store }: Pick<SessionContext, 'store'>): string {
  const { user } = store.getState();
  if (!user) throw new Failure('Пользователь не авторизован');
  return user.id;
}

/** An answer can arrive after later changes. A value that the store has held since the request began would undo them. */
export async function changeOwnRecord(
  { store, mergeSessionUser }: Pick<SessionContext, 'store' | 'mergeSessionUser'>,
  request: Promise<OwnRecordAnswer>,
): Promise<OwnUser | null> {
  const held = new Set([store.getState().user]);
  const stopWatching = store.subscribe(({ user }) => held.add(user));
  const { user } = await request.finally(stopWatching);
  if (!user) return null;

  const wasHeld = (field: keyof User) =>
    [...held].some((record) => JSON.stringify(record?.[field]) === JSON.stringify(user[field]));
  const changes = Object.entries(user).filter(([field]) => !wasHeld(field as keyof User));
  return mergeSessionUser({ ...Object.fromEntries(changes), id: user.id });
}
