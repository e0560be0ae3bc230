/*
 * Answers the requests about accounts: signing up, in and out, and changing keys or passwords. All
 * state lies in the shared context, where a token leads to its account and each room keeps its
 * members' encrypted copies. Registration and login are open to anybody and hand out tokens, while
 * the other endpoints go through the context's route, which finds the caller by token. A change of
 * password or keys first updates the records and then ends sessions.
 */
import { randomUUID } from 'node:crypto';
import {
  type Account,
  type Context,
  type KeyFields,
  type NewAccount,
  Refusal,
  VERIFIERS,
  type Verifiers,
} from './context';
import { askForKeys } from './keys';

/**
 * Clients send a verifier as a plain field of the body, not nested as an account keeps it.
 */
type Credentials = Omit<NewAccount, 'verifiers'> & Verifiers;

interface NewKeys extends KeyFields {
  roomCodes: { roomId: string; encryptedCode?: string; encryptedKeyHistory?: string }[];
}

export function accounts(context: Context): void {
  const { http, habits } = context;
  const plainName = (typed: string) => typed.trim().replace(/^@/, '').toLowerCase();
  const find = (typed: string) => [...context.accounts.values()].find(({ username }) => username === plainName(typed));

  function signIn(account: Account) {
    const token = randomUUID();
    context.accountsByToken.set(token, account);
    // Everything but the verifiers goes back to the client, its encrypted private key included.
    const { verifiers: _, ...user } = account;
    return { user, token };
  }

  // Ends the account's sessions but for the token in `except`, which lets the device that asked
  // stay signed in.
  function endSessions(account: Account, reason: 'auth:password-changed' | 'auth:password-reset', except = ''): void {
    for (const [token, owner] of context.accountsByToken) {
      if (owner !== account || token === except) continue;
      context.accountsByToken.delete(token);
      // The reason has to go out before the sockets are disconnected, or nobody would be left to
      // get it.
      context.channel.to(token).emit(reason);
      context.channel.in(token).disconnectSockets();
    }
  }

  /** Copies that don't come along lie under a key that is gone. */
  function replaceKeys(account: Account, { roomCodes, ...keys }: NewKeys): void {
    // A client that keeps its key pair may leave out the public key, and the old one stays.
    const { kdfSalt, kdfVersion, encryptedPrivateKey, publicKeyJwk = account.publicKeyJwk } = keys;
    Object.assign(account, { kdfSalt, kdfVersion, encryptedPrivateKey, publicKeyJwk });
    for (const { id, members } of context.rooms.values()) {
      // For a member of rooms A and B who sends a copy for A alone, both fields of B become
      // undefined. Other fields, such as `readAt`, stay.
      const { encryptedCode, encryptedKeyHistory } = roomCodes.find(({ roomId }) => roomId === id) ?? {};
      const membership = members.get(account.id);
      if (membership) Object.assign(membership, { encryptedCode, encryptedKeyHistory });
    }
    askForKeys(context);
  }

  http.post<{ Body: Credentials }>('/api/auth/register', async ({ body }) => {
    const { username, displayName, publicKeyJwk, encryptedPrivateKey, kdfSalt, kdfVersion, authHash } = body;
    if (find(username)) throw new Refusal(409, 'Этот username уже занят');
    const keys = { publicKeyJwk, encryptedPrivateKey, kdfSalt, kdfVersion };
    return signIn(context.addAccount({ username: plainName(username), displayName, ...keys, verifiers: { authHash } }));
  });

  http.post<{ Body: Credentials }>('/api/auth/login', async ({ body }) => {
    const account = find(body.username);
    // A form counts only if the body has it. Otherwise one missing on both sides would compare as
    // equal and let anybody in.
    const isRight = VERIFIERS.some((form) => body[form] && account?.verifiers[form] === body[form]);
    if (!account || !isRight) throw new Refusal(401, 'Неверный логин или пароль');
    return signIn(account);
  });

  // Without `void`, the boolean from `delete` would become the answer instead of `{}`.
  context.route('POST /api/auth/logout', ({ token }) => void context.accountsByToken.delete(token));

  context.route<NewKeys>('POST /api/auth/upgrade-kdf', ({ caller, token, body }) => {
    // Refuses before anything has changed, so the old keys stay whole.
    if (habits.upgradeStatus) throw new Refusal(habits.upgradeStatus, 'Сервер занят');
    replaceKeys(caller, body);
    endSessions(caller, 'auth:password-changed', token);
  });

  context.route<NewKeys & { oldAuthHash: string; newAuthHash: string }>(
    'POST /api/auth/change-password',
    ({ caller, token, body }) => {
      if (caller.verifiers.authHash !== body.oldAuthHash) throw new Refusal(403, 'Текущий пароль указан неверно');
      // Replaces the whole record, so older forms of the password stop working too.
      caller.verifiers = { authHash: body.newAuthHash };
      replaceKeys(caller, body);
      endSessions(caller, 'auth:password-changed', token);
    },
  );

  context.route('GET /api/users/:id', ({ params }) => ({ user: context.describe(context.account(params.id)) }));

  context.route<KeyFields>('POST /api/users/:id/e2ee-keys', ({ caller, body }) => {
    const { publicKeyJwk, encryptedPrivateKey } = body;
    Object.assign(caller, { publicKeyJwk, encryptedPrivateKey });
    context.send(context.accounts.keys(), 'user:updated', context.describe(caller));
    askForKeys(context);
  });

  /** Only developers may, but here nobody pretends to be one. */
  context.route<{ newAuthHash: string }>('POST /api/dev/users/:id/password', ({ params, body }) => {
    const account = context.account(params.id);
    Object.assign(account, { verifiers: { authHash: body.newAuthHash }, publicKeyJwk: '', encryptedPrivateKey: '' });
    for (const { members } of context.rooms.values()) {
      // With the copies gone and `readAt` at 0, the messages of others count as unread again.
      if (members.has(account.id)) members.set(account.id, { readAt: 0 });
    }
    endSessions(account, 'auth:password-reset');
  });
}
