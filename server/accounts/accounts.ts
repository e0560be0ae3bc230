import type { FastifyReply, FastifyRequest } from 'fastify';
import type { Caller, Server } from '../base/context';
import { Fields } from '../base/fields';
import { bearerToken } from '../base/http';
import { OpenCounts } from '../base/openCounts';
import { decoyHash, hashVerifier, verifierMatches } from '../base/passwords';
import { RateLimiter } from '../base/rateLimiter';
import { badRequest, clash, forbidden, unauthorized } from '../base/refusal';
import { endSession, endSessions, findCaller, openSession } from '../base/sessions';
import { shareOf } from '../base/shares';
import {
  announceProfile,
  createUser,
  findUser,
  findUserByName,
  MAX_PUBLIC_KEY_LENGTH,
  normalizeUsername,
  ownUser,
  readDisplayName,
  readUsername,
  requireFreeName,
  requireSelf,
  requireUser,
  type UserRow,
} from '../people/users';
import { announceKeyRequests, MAX_OWN_SECRETS_LENGTH, replaceCopies, roomsOfMember } from '../rooms/secrets';

const CURRENT_KDF = 4;
const MAX_ATTEMPT_ID = 100;

/**
 * The secrets of all of a person's rooms, with their histories, travel in one request. Twice what they may add up to:
 * others can give somebody more.
 */
const WITH_ALL_SECRETS = { bodyLimit: 2 * MAX_OWN_SECRETS_LENGTH };

/** Sign-up, sign-in, and the keys that hang on the password. The password itself never arrives. */
export function accounts(server: Server): void {
  const { database, http, settings } = server;
  // Hashes share the few threads of this process with everything that reads files: at least one stays free for that.
  const triesOfStrangers = new RateLimiter(server.now, 2);
  /** People who have signed in never wait behind strangers. */
  const triesOfPeople = new RateLimiter(server.now);
  const decoy = decoyHash(settings.passwordCost);
  /** Attempts to sign up or in that have no answer yet, by the ids that the clients gave them. */
  const unanswered = new OpenCounts();

  function remember(body: Fields, { raw }: FastifyReply): void {
    const attempt = body.text('attempt', MAX_ATTEMPT_ID);
    if (attempt && !raw.closed) raw.once('close', unanswered.open(attempt));
  }

  const triesOf = ({ caller }: FastifyRequest) => (caller ? triesOfPeople : triesOfStrangers);
  const askerOf = (request: FastifyRequest) => ({ ...shareOf(request), socket: request.socket });

  function hash(request: FastifyRequest, verifier: string): Promise<string> {
    return triesOf(request).enqueue(askerOf(request), () => hashVerifier(verifier, settings.passwordCost));
  }

  /** The account, if one of the verifiers in these fields opens it. */
  async function checkPassword(
    request: FastifyRequest,
    username: string,
    user: UserRow | undefined,
    verifiers: Record<UserRow['verifierForm'], string>,
  ): Promise<UserRow | undefined> {
    return triesOf(request).check(askerOf(request), username, async () => {
      const matches = await verifierMatches(verifiers[user?.verifierForm ?? 'authHash'], user?.verifier ?? decoy);
      // Changed while this was being checked: then it was the old password.
      const current = user && findUser(server, user.id);
      return matches && current?.verifier === user?.verifier ? current : undefined;
    });
  }

  // Many may wait for their slow hash. Without this, nobody could tell that from an answer that got lost.
  http.get('/api/auth/queue', { config: { open: true } }, async ({ query }) => ({
    waiting: unanswered.of(new Fields(query).text('attempt', MAX_ATTEMPT_ID)) > 0,
  }));

  http.post('/api/auth/register', { config: { open: true } }, async (request, reply) => {
    const body = new Fields(request.body);
    remember(body, reply);
    const username = readUsername(body);
    requireFreeName(server, username);
    const verifier = await hash(request, body.neededSealed('authHash'));
    requireFreeName(server, username);
    const id = createUser(server, {
      username,
      displayName: readDisplayName(body) || username,
      verifierForm: 'authHash',
      verifier,
      publicKeyJwk: body.neededText('publicKeyJwk', MAX_PUBLIC_KEY_LENGTH),
      encryptedPrivateKey: body.neededSealed('encryptedPrivateKey'),
      kdfSalt: body.neededSealed('kdfSalt'),
      kdfVersion: body.wholeNumber('kdfVersion') || CURRENT_KDF,
    });
    return { user: ownUser(server, id), token: openSession(server, id) };
  });

  http.post('/api/auth/login', { config: { open: true, onFullDisk: true } }, async (request, reply) => {
    const body = new Fields(request.body);
    remember(body, reply);
    const username = normalizeUsername(body.text('username', 1000));
    const authHash = body.sealed('authHash');
    const user = await checkPassword(request, username, findUserByName(server, username), {
      authHash,
      legacyAuthHash: body.sealed('legacyAuthHash'),
      legacyV1Hash: body.sealed('legacyV1Hash'),
    });
    if (!user) throw unauthorized('Неверный логин или пароль');
    if (user.verifierForm !== 'authHash' && authHash) {
      const verifier = await hash(request, authHash);
      const replaced = database.run(
        `UPDATE users SET verifier = ?, verifierForm = 'authHash' WHERE id = ? AND verifier = ?`,
        verifier,
        user.id,
        user.verifier,
      );
      if (!replaced) throw unauthorized('Неверный логин или пароль');
    }
    return { user: ownUser(server, user.id), token: openSession(server, user.id) };
  });

  http.post('/api/auth/logout', { config: { open: true, onFullDisk: true } }, async (request) => {
    const caller = findCaller(database, bearerToken(request));
    if (caller) endSession(server, caller.session);
    return {};
  });

  http.post<{ Params: { id: string } }>('/api/users/:id/e2ee-keys', async ({ caller, params, body }) => {
    requireSelf(caller, params.id);
    const keys = new Fields(body);
    const user = requireUser(server, caller.id);
    if (user.publicKeyJwk && user.encryptedPrivateKey) throw clash('Ключи шифрования уже созданы');
    database.transaction(() => {
      database.run(
        'UPDATE users SET publicKeyJwk = ?, encryptedPrivateKey = ? WHERE id = ?',
        keys.neededText('publicKeyJwk', MAX_PUBLIC_KEY_LENGTH),
        keys.neededSealed('encryptedPrivateKey'),
        caller.id,
      );
      announceProfile(server, caller.id);
      announceKeyRequests(server, roomsOfMember(server, caller.id));
    });
    return { user: ownUser(server, caller.id) };
  });

  /** Everything that lies under the new master key, or nothing of it. */
  function storeNewKeys(caller: Caller, body: Fields, verifier?: string): void {
    const user = requireUser(server, caller.id);
    const encryptedPrivateKey = body.sealed('encryptedPrivateKey');
    if (user.encryptedPrivateKey && !encryptedPrivateKey) throw badRequest();
    const publicKeyJwk = body.text('publicKeyJwk', MAX_PUBLIC_KEY_LENGTH) || user.publicKeyJwk;
    const newKeyPair = publicKeyJwk !== user.publicKeyJwk;
    database.run(
      `UPDATE users SET kdfSalt = ?, kdfVersion = ?, encryptedPrivateKey = ?, publicKeyJwk = ? WHERE id = ?`,
      body.neededSealed('kdfSalt'),
      CURRENT_KDF,
      encryptedPrivateKey,
      publicKeyJwk,
      caller.id,
    );
    if (verifier) {
      database.run(`UPDATE users SET verifier = ?, verifierForm = 'authHash' WHERE id = ?`, verifier, caller.id);
    }
    replaceCopies(server, caller.id, body.list('roomCodes'), newKeyPair);
    if (newKeyPair) announceProfile(server, caller.id);
    announceKeyRequests(server, roomsOfMember(server, caller.id));
  }

  http.post('/api/auth/upgrade-kdf', WITH_ALL_SECRETS, async ({ caller, body }) => {
    database.transaction(() => {
      // A late upgrade would put the keys of before a password change back.
      if (requireUser(server, caller.id).kdfVersion >= CURRENT_KDF) throw clash('Ключи аккаунта уже обновлены');
      storeNewKeys(caller, new Fields(body));
      // The other devices hold the old key. The password is the same, so there is nothing to tell their owner.
      endSessions(server, caller.id, null, caller);
    });
    return { user: ownUser(server, caller.id) };
  });

  // It also ends the sessions of a thief, whatever they are doing.
  http.post('/api/auth/change-password', { ...WITH_ALL_SECRETS, config: { evenInFlood: true } }, async (request) => {
    const { caller } = request;
    const body = new Fields(request.body);
    const before = requireUser(server, caller.id);
    const checked = await checkPassword(request, before.username, before, {
      authHash: body.sealed('oldAuthHash'),
      legacyAuthHash: body.sealed('legacyAuthHash'),
      legacyV1Hash: body.sealed('legacyV1Hash'),
    });
    if (!checked) throw forbidden('Текущий пароль указан неверно');
    const verifier = await hash(request, body.neededSealed('newAuthHash'));
    database.transaction(() => {
      if (findUser(server, caller.id)?.verifier !== checked.verifier) throw forbidden('Текущий пароль указан неверно');
      storeNewKeys(caller, body, verifier);
      endSessions(server, caller.id, 'auth:password-changed', caller);
    });
    return { user: ownUser(server, caller.id) };
  });
}
