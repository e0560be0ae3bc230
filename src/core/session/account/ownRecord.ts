import { openSealed } from '../../../../protocol/crypto/texts';
import type { OwnUser, User } from '../../../../protocol/records';
import { Failure } from '../../failure';
import type { ServerAccess } from '../../server/serverAccess';
import type { OwnRecordAnswer } from '../session';
import type { SessionContext } from '../sessionContext';

/** The account as the server has it now. Not every server puts the own keys into it. */
export async function fetchOwnUser(server: ServerAccess, userId: string | undefined): Promise<OwnUser> {
  const { user } = await server.apiFetch<{ user?: OwnUser }>(`/api/users/${encodeURIComponent(userId ?? '')}`);
  if (!user?.id || user.id !== userId) throw new Failure('Сервер не вернул данные пользователя');
  return user;
}

export function hasOwnKeys(answer: OwnUser): boolean {
  return Boolean(answer.encryptedPrivateKey);
}

/** The private key's text, or null when this master key doesn't open it. */
export async function openPrivateKey(masterKey: CryptoKey, user: OwnUser): Promise<string | null> {
  const text = await openSealed(masterKey, user.encryptedPrivateKey);
  try {
    JSON.parse(text ?? '');
    return text;
  } catch {
    return null;
  }
}

export async function canOpenPrivateKey(masterKey: CryptoKey, user: OwnUser): Promise<boolean> {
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
