import { openSealed } from '../../../../protocol/crypto/texts';
import type { OwnUser } from '../../../../protocol/records';
import { Failure } from '../../failure';
import type { ServerAccess } from '../../server/serverAccess';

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
