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
import {
  Failure,
  failureText,
  isAbortError,
  isDefiniteRefusal,
  judge,
  ServerRefusal,
  Unreachable,
} from '../../failure';
import { fetchAnswer, requireOk } from '../../server/fetchAnswer';
import { TIME_LIMITS_MS } from '../../server/requests';
import type { ServerAccess } from '../../server/serverAccess';
import type { Idempotent } from '../../tools/idempotent';
import { wait } from '../../tools/wait';
import type { AccountPolicy } from '../accountPolicy';
import type { LayoutPolicy } from '../layoutPolicy';
import type { AuthRequest } from '../session';
import { endToken, fetchWithToken } from './tokenRequests';

const ASK_AFTER_MS = 3000;
/** Together twice as long as the server keeps an address waiting. */
const NEXT_TRY_MS = 5000;
const MAX_WAITS = 24;

interface Attempt {
  /** By this, the server knows it again. */
  id: string;
  signal: AbortSignal;
  /** The server has said that others come first. */
  onBusy(): void;
}

export interface SignedIn {
  user: OwnUser;
  token: string;
  masterKey: CryptoKey;
}

/**
 * Signs in or registers with the server. Stores nothing on this device: a newer attempt may be running by then.
 * `onlyOnce` keeps the salts of accounts whose registration got no answer.
 */
export async function signIn(
  server: ServerAccess,
  { trimsLoginName, account: policy }: LayoutPolicy,
  request: AuthRequest,
  onlyOnce: Idempotent<string>,
): Promise<SignedIn> {
  const { mode, password, onStatus } = request;
  const username = trimsLoginName ? request.username.trim().replace(/^@/, '') : request.username;

  onStatus?.('Вход в аккаунт…');
  const verifiers = await making('Ошибка генерации ключей', () => deriveVerifiers(username, password));
  const account = mode === 'register' ? await makeAccount(request) : null;

  onStatus?.('Подключение к серверу…');
  const connection = new AbortController();
  const attempt: Attempt = {
    id: crypto.randomUUID(),
    signal: AbortSignal.any([connection.signal, ...(request.signal ? [request.signal] : [])]),
    onBusy: () => onStatus?.('Сервер занят, ждём…'),
  };
  const person = { username, displayName: request.displayName || username, ...verifiers };
  const entering: Promise<Entrance> = account
    ? onlyOnce({
        wanted: username,
        trace: account.record.kdfSalt,
        make: () => register(server, policy, person, account, attempt),
        find: (salts) => findRegistered(server, policy, person, salts, attempt),
      })
    : enter(server, policy, person, attempt);
  // Whoever gives up leaves the queue.
  const answer = await whileServerAnswers(server, policy, entering, attempt).finally(() => connection.abort());
  try {
    const masterKey =
      answer.masterKey ??
      (await making('Ошибка генерации ключей', () => deriveMasterKeyForVersion(password, answer.user)));
    const user = await withKeyPair(server, policy, { ...answer, masterKey });
    return { user, token: answer.token, masterKey };
  } catch (error) {
    endToken(server, answer.token);
    throw error;
  }
}

/**
 * The server checks one password after the other, so a class that signs in at once has to wait. It tells whether this
 * attempt is still in its queue. If not, the answer may be lost, and the screen decides how long to wait for it.
 */
async function whileServerAnswers<Result>(
  server: ServerAccess,
  policy: AccountPolicy,
  request: Promise<Result>,
  { id, onBusy }: Attempt,
): Promise<Result> {
  const end = request.then(
    () => true,
    () => true,
  );
  while (!(await Promise.race([end, wait(ASK_AFTER_MS)]))) {
    const isWaiting = fetchAnswer(server.fetch, server.resolveUrl(`/api/auth/queue?attempt=${id}`)).then(
      ({ record }) => record?.waiting === true,
      (error) => {
        // Another server than ours may have such a page for what it doesn't know.
        if (judge(error) === 'refused') return false;
        throw signInFailure(error, policy);
      },
    );
    if (await Promise.race([end.then(() => false), isWaiting])) onBusy();
  }
  return request;
}

/** The master key is known already when it was made just now. */
type Entrance = Omit<SignedIn, 'masterKey'> & Partial<SignedIn>;

function enter(server: ServerAccess, policy: AccountPolicy, person: object, attempt: Attempt): Promise<Entrance> {
  const body = { ...person, publicKeyJwk: '', encryptedPrivateKey: '' };
  return requestAccount(server, policy, '/api/auth/login', body, attempt);
}

async function register(
  server: ServerAccess,
  policy: AccountPolicy,
  person: { displayName: string },
  { record, masterKey }: Awaited<ReturnType<typeof makeAccount>>,
  attempt: Attempt,
): Promise<Entrance> {
  try {
    const answer = await requestAccount(server, policy, '/api/auth/register', { ...person, ...record }, attempt);
    // Not every server repeats the keys that it has just been given.
    return { ...answer, user: normalizeOwnUser(record, answer.user), masterKey };
  } catch (error) {
    // Browsers repeat a request by themselves when its connection breaks: then the name is taken by this very account.
    const isTaken = error instanceof ServerRefusal && error.status === 409;
    const own = isTaken && (await findRegistered(server, policy, person, [record.kdfSalt], attempt));
    if (own) return own;
    throw error;
  }
}

/** Somebody else's account may have the same name, and even the same password, but not a salt that was made here. */
async function findRegistered(
  server: ServerAccess,
  policy: AccountPolicy,
  person: { displayName: string },
  salts: readonly string[],
  attempt: Attempt,
): Promise<Entrance | undefined> {
  try {
    const found = await enter(server, { ...policy, refusedText: null }, person, attempt);
    if (salts.includes(found.user.kdfSalt)) return await withDisplayName(server, found, person.displayName);
    endToken(server, found.token);
  } catch (error) {
    if (!isDefiniteRefusal(error)) throw error;
  }
  return undefined;
}

/** The name may have been changed in the form since the account was made. */
async function withDisplayName(server: ServerAccess, entrance: Entrance, displayName: string): Promise<Entrance> {
  const { user, token } = entrance;
  if (user.displayName === displayName.trim()) return entrance;
  try {
    const path = `/api/users/${encodeURIComponent(user.id)}/profile`;
    const answer = await fetchWithToken<{ user?: OwnUser }>(server, token, path, { displayName });
    return { ...entrance, user: normalizeOwnUser(answer.user, user) };
  } catch {
    return entrance; // The profile shows the name, and changes it.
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

async function requestAccount(
  server: ServerAccess,
  texts: AccountPolicy,
  path: string,
  body: object,
  { id, signal, onBusy }: Attempt,
) {
  try {
    const request = { body: { ...body, attempt: id }, signal, timeLimitMs: TIME_LIMITS_MS.transfer };
    const ask = () => server.withinSession(() => fetchAnswer(server.fetch, server.resolveUrl(path), request));
    let answer = await ask();
    // Others behind the same address have mistyped too often. The server hasn't looked at this password yet.
    for (let waits = 0; answer.status === 429 && waits < MAX_WAITS; waits += 1) {
      onBusy();
      await wait(NEXT_TRY_MS);
      answer = await ask();
    }
    const { user, token } = (requireOk(answer) ?? {}) as { user?: OwnUser; token?: string };
    if (user?.id && token) return { user: normalizeOwnUser(user), token };
  } catch (error) {
    throw signInFailure(error, texts);
  }
  throw new Failure('Сервер не вернул данные пользователя');
}

function signInFailure(error: unknown, { refusedText, unansweredText }: AccountPolicy): Error {
  if (error instanceof Error && isAbortError(error)) return error;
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
