import {
  deriveAuthPassword,
  deriveLegacyAuthPassword,
  deriveLegacyV1AuthHash,
  deriveMasterKeyForVersion,
  deriveMasterKeyV4,
} from '../../../../protocol/crypto/derive';
import { generateUserEcdhKeyPair, type UserKeyPair } from '../../../../protocol/crypto/keyPair';
import { generateKdfSalt } from '../../../../protocol/crypto/secrets';
import type { OwnUser } from '../../../../protocol/records';
import { normalizeOwnUser } from '../../../../protocol/user';
import { Failure, failureText, ServerRefusal, Unreachable } from '../../failure';
import type { ServerAccess } from '../../server/serverAccess';
import type { LayoutPolicy } from '../layoutPolicy';
import type { AuthRequest } from '../session';
import type { AccountPolicy } from './accountPolicy';
import { endToken, fetchWithToken } from './tokenRequests';

export interface SignedIn {
  user: OwnUser;
  token: string;
  masterKey: CryptoKey;
}

/** Signs in or registers with the server. Stores nothing on this device: a newer attempt may be running by then. */
export async function signIn(server: ServerAccess, policy: LayoutPolicy, request: AuthRequest): Promise<SignedIn> {
  const { mode, password, onStatus } = request;
  const username = policy.trimsLoginName ? request.username.trim().replace(/^@/, '') : request.username;

  onStatus?.('Вход в аккаунт…');
  const verifiers = await making('Ошибка генерации ключей', () => deriveVerifiers(username, password));
  const account = mode === 'register' ? await makeAccount(request) : null;

  onStatus?.('Подключение к серверу…');
  const answer = await requestAccount(server, policy.account, `/api/auth/${mode}`, {
    username,
    displayName: request.displayName || username,
    ...verifiers,
    ...(account?.record ?? { publicKeyJwk: '', encryptedPrivateKey: '' }),
  });
  try {
    const masterKey =
      account?.masterKey ??
      (await making('Ошибка генерации ключей', () => deriveMasterKeyForVersion(password, answer.user)));
    // Not every server repeats the keys that it has just been given.
    const signedIn = account ? normalizeOwnUser(account.record, answer.user) : answer.user;
    const user = await withKeyPair(server, policy.account, { ...answer, user: signedIn, masterKey });
    return { user, token: answer.token, masterKey };
  } catch (error) {
    endToken(server, answer.token);
    throw error;
  }
}

/** All forms that any account may hold; which one counts is the server's business. */
export async function deriveVerifiers(username: string, password: string) {
  const [authHash, legacyAuthHash, legacyV1Hash] = await Promise.all([
    deriveAuthPassword(password),
    deriveLegacyAuthPassword(username, password),
    deriveLegacyV1AuthHash(password),
  ]);
  return { authHash, legacyAuthHash, legacyV1Hash };
}

async function makeAccount({ password, onStatus }: AuthRequest) {
  const kdfSalt = generateKdfSalt();
  const masterKey = await making('Ошибка генерации ключей', () => deriveMasterKeyV4(password, kdfSalt));
  onStatus?.('Подготовка профиля…');
  const keyPair = await making('Ошибка создания E2EE пары', () => generateUserEcdhKeyPair(masterKey));
  return { masterKey, record: { ...keyPair, kdfSalt, kdfVersion: 4 } };
}

async function requestAccount(server: ServerAccess, texts: AccountPolicy, path: string, body: object) {
  try {
    const { user, token } = await server.apiFetch<{ user?: OwnUser; token?: string }>(path, body);
    if (user?.id && token) return { user: normalizeOwnUser(user), token };
  } catch (error) {
    throw signInFailure(error, texts);
  }
  throw new Failure('Сервер не вернул данные пользователя');
}

function signInFailure(error: unknown, { refusedText, unansweredText }: AccountPolicy): Failure {
  if (error instanceof ServerRefusal) {
    return error.hasReason || !refusedText ? error : new Failure(refusedText);
  }
  const text = unansweredText ?? failureText(error, 'Ошибка авторизации');
  return error instanceof Unreachable ? new Unreachable(text) : new Failure(text);
}

/** An account that lost its keys, as after a reset of its password, gets new ones. */
async function withKeyPair(server: ServerAccess, policy: AccountPolicy, { user, token, masterKey }: SignedIn) {
  if (user.publicKeyJwk && user.encryptedPrivateKey) return user;
  try {
    const keyPair = await generateUserEcdhKeyPair(masterKey);
    return normalizeOwnUser(await storeKeyPair(server, token, user.id, keyPair), user);
  } catch (error) {
    if (policy.needsKeyPair) throw signInFailure(error, policy);
    console.warn('E2EE key upgrade warning:', error);
    return user;
  }
}

async function storeKeyPair(server: ServerAccess, token: string, userId: string, keyPair: UserKeyPair) {
  const path = `/api/users/${encodeURIComponent(userId)}`;
  try {
    const { user } = await fetchWithToken<{ user?: OwnUser }>(server, token, `${path}/e2ee-keys`, keyPair);
    return { ...keyPair, ...user };
  } catch (error) {
    if (!(error instanceof ServerRefusal && error.status === 409)) throw error;
    // Another device was faster, with the same password: its keys are the account's.
    return (await fetchWithToken<{ user?: OwnUser }>(server, token, path)).user;
  }
}

async function making<Result>(problem: string, make: () => Promise<Result>): Promise<Result> {
  try {
    return await make();
  } catch (error) {
    throw new Failure(failureText(error, problem));
  }
}
