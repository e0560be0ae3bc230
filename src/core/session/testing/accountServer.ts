/*
 * Answers `fetch` calls out of maps in memory, so that client code can run against accounts,
 * groups and tokens without a network. `answer` finds the user by token, logs the request, lets
 * `intercept` act and calls `handle`, where the first matching route picks the handler. Handlers
 * share the maps and refuse by throwing `Refused`, which `answer` turns into a response with that
 * status. Codes and keys are kept as the client sent them, since nothing is encrypted or decrypted
 * here. Apart from login and register, a request needs a token from `openToken`, or it gets a 401.
 */
import type { EarlierCode, OwnUser, RoomMember, WireRoom } from '../../../../protocol/records';

interface Account {
  user: OwnUser;
  verifier: string;
}

/**
 * What one member holds for the current epoch: `encryptedCode` is the copy they saved themselves,
 * `invitedEncryptedCode` one that somebody else stored for them, along with that person's public
 * key. With neither, `openRequests` lists the member as waiting for a key.
 */
interface Membership {
  encryptedCode?: string;
  invitedEncryptedCode?: string;
  inviterPublicKeyJwk?: string;
  encryptedKeyHistory?: string;
  earlierCodes: EarlierCode[];
}

interface Group {
  id: string;
  ownerId: string;
  keyEpoch: number;
  members: Map<string, Membership>;
}

export interface ServerRequest {
  method: string;
  path: string;
  body: Record<string, unknown>;
  userId: string;
}

/**
 * With 'no connection' the request fails before it is handled; with 'lose answer' it fails
 * afterwards, so the server keeps the change although the client sees an error.
 */
type Trouble = 'lose answer' | 'no connection' | undefined;

type Handler = (request: ServerRequest, id: string) => object;

class Refused extends Error {
  constructor(
    readonly status: number,
    message = '',
  ) {
    super(message);
  }
}

/**
 * Accounts and room secrets as the server keeps them, in memory, for tests of what the client makes of them.
 * `intercept` sees each request before it is handled and may refuse it, change the world first, or lose the answer.
 */
export function createAccountServer() {
  const accounts = new Map<string, Account>();
  const groups = new Map<string, Group>();
  const tokens = new Map<string, string>();
  const log: ServerRequest[] = [];
  // Only ever grows, so a token that was deleted at logout is not handed out again.
  let made = 0;
  const server = {
    accounts,
    groups,
    tokens,
    log,
    /** Only our own server promises that a person's record carries their keys. */
    returnsOwnKeys: true,
    // Looked up on `server` at each request, so a test can replace it after the client was built.
    intercept: (_request: ServerRequest): Trouble | Promise<Trouble> => undefined,
    fetch: answer as typeof fetch,
    requestsTo: (ending: string) => log.filter(({ path }) => path.endsWith(ending)),
    openToken,
    createGroup,
  };

  function openToken(userId: string): string {
    made += 1;
    const token = `token-${made}`;
    tokens.set(token, userId);
    return token;
  }

  // The default id counts the groups that exist: after two of them comes "room-3". An id that is
  // already taken replaces its group.
  function createGroup(ownerId: string, encryptedCode: string, id = `room-${groups.size + 1}`) {
    groups.set(id, { id, ownerId, keyEpoch: 1, members: new Map([[ownerId, { encryptedCode, earlierCodes: [] }]]) });
    return id;
  }

  async function answer(target: string, init: RequestInit = {}): Promise<Response> {
    const path = new URL(target).pathname;
    const token = new Headers(init.headers).get('Authorization')?.replace('Bearer ', '') ?? '';
    const body = init.body ? (JSON.parse(String(init.body)) as Record<string, unknown>) : {};
    // The user is looked up before the pause below, so a logout that happens meanwhile does not
    // turn this request into a 401.
    const request = { method: init.method ?? 'GET', path, body, userId: tokens.get(token) ?? '' };
    // Everything a client does meanwhile may happen before the answer.
    await new Promise((resolve) => setTimeout(resolve));
    // Logged before anything can fail, so `requestsTo` also counts requests that were refused or
    // lost.
    log.push(request);
    const trouble = await server.intercept(request);
    if (trouble === 'no connection') throw new TypeError('fetch failed');
    try {
      if (!request.userId && !/\/(login|register)$/.test(path)) throw new Refused(401);
      const reply = handle(request, token);
      // Reached only when the handler succeeded: a refusal still arrives as a response with its
      // status, even if the answer was to be lost.
      if (trouble === 'lose answer') throw new TypeError('fetch failed');
      return Response.json(reply);
    } catch (error) {
      // Anything but a refusal rejects the call, as a failed network does with its `TypeError`.
      if (!(error instanceof Refused)) throw error;
      return Response.json(error.message ? { error: error.message } : {}, { status: error.status });
    }
  }

  function handle(request: ServerRequest, token: string): object {
    // Answered ahead of the routes because it needs the token itself, which handlers are not
    // given.
    if (request.path === '/api/auth/logout') return { ended: tokens.delete(token) };
    for (const [pattern, handler] of routes) {
      // Patterns see the method and the path together: "POST /api/rooms/room-1/rotate-key" reaches
      // `rotate` with "room-1". A pattern without a group gives an empty id.
      const found = pattern.exec(`${request.method} ${request.path}`);
      if (found) return handler(request, found[1] ?? '');
    }
    throw new Refused(404);
  }

  const routes: [RegExp, Handler][] = [
    [/POST .*\/register$/, register],
    [/POST .*\/login$/, login],
    [/POST .*\/e2ee-keys$/, addKeyPair],
    [/POST .*\/upgrade-kdf$/, upgrade],
    [/POST .*\/change-password$/, changePassword],
    [/POST .*\/dev\/users\/(.+)\/password$/, (_, userId) => ({ reset: userOf(userId).id })],
    [/GET .*\/users\/([^/]+)$/, (_, userId) => ({ user: recordOf(userId) })],
    [/GET .*\/rooms$/, ({ userId }) => ({ rooms: roomsOf(userId) })],
    [/GET .*\/key-requests$/, ({ userId }) => ({ requests: openRequests(userId) })],
    [/GET .*\/rooms\/(.+)\/members$/, (_, roomId) => ({ members: [...groupOf(roomId).members.keys()].map(memberOf) })],
    [/POST .*\/rooms\/(.+)\/save-encrypted-code$/, saveCopy],
    [/POST .*\/rooms\/(.+)\/(?:invite|rekey)$/, storeWrap],
    [/POST .*\/rooms\/(.+)\/rotate-key$/, rotate],
  ];

  function register({ body }: ServerRequest) {
    const id = `user-${body.username}`;
    if (accounts.has(id)) throw new Refused(409, 'Этот username уже занят');
    // The hashes are split off so that they never become part of the user record, which is sent to
    // clients. Only `authHash` is kept, as the verifier.
    const { authHash, legacyAuthHash: _, legacyV1Hash: __, ...record } = body;
    accounts.set(id, { user: { id, ...record } as unknown as OwnUser, verifier: String(authHash) });
    return { user: userOf(id), token: openToken(id) };
  }

  function login({ body }: ServerRequest) {
    const name = String(body.username).trim().replace(/^@/, '').toLowerCase();
    const account = accounts.get(`user-${name}`);
    // One matching hash of the three is enough, so an account with an older verifier can still log
    // in. For an unknown account this can be true as well, when a hash is absent and `undefined`
    // meets `undefined`; the check for `account` below is therefore needed.
    const fits = [body.authHash, body.legacyAuthHash, body.legacyV1Hash].includes(account?.verifier);
    if (!account || !fits) throw new Refused(401, 'Неверный логин или пароль');
    return { user: { ...account.user }, token: openToken(account.user.id) };
  }

  function addKeyPair({ body, userId }: ServerRequest) {
    if (userOf(userId).encryptedPrivateKey) throw new Refused(409);
    return { user: Object.assign(accountOf(userId).user, body) };
  }

  function upgrade(request: ServerRequest) {
    if (userOf(request.userId).kdfVersion === 4) throw new Refused(409);
    return replaceKeys(request);
  }

  function changePassword(request: ServerRequest) {
    const account = accountOf(request.userId);
    if (request.body.oldAuthHash !== account.verifier) throw new Refused(403, 'Текущий пароль указан неверно');
    const reply = replaceKeys(request);
    // Set only after `replaceKeys` has gone through: if that refuses because of an outdated epoch,
    // the old password stays valid.
    account.verifier = String(request.body.newAuthHash);
    return reply;
  }

  // Replaces what the user had encrypted for themselves in all their groups, then merges the new
  // key fields into the account. A group that `roomCodes` leaves out ends up without a copy of
  // their own.
  function replaceKeys({ body, userId }: ServerRequest) {
    const codes = body.roomCodes as (Membership & { roomId: string; keyEpoch: number })[];
    // Epochs are compared for all rooms before the first change, so one outdated room refuses the
    // request with nothing altered.
    if (codes.some(({ roomId, keyEpoch }) => groupOf(roomId).keyEpoch !== keyEpoch)) throw new Refused(409);
    for (const { members } of groups.values()) {
      const own = members.get(userId);
      if (!own) continue;
      own.encryptedCode = undefined;
      own.encryptedKeyHistory = undefined;
      // Earlier codes that exist only as somebody else's wrap stay, as does a current
      // `invitedEncryptedCode`.
      own.earlierCodes = own.earlierCodes.filter(({ encryptedCode }) => !encryptedCode);
    }
    for (const { roomId, encryptedCode, encryptedKeyHistory } of codes) {
      Object.assign(membershipOf(roomId, userId), { encryptedCode: encryptedCode || undefined, encryptedKeyHistory });
    }
    const { encryptedPrivateKey, publicKeyJwk, kdfSalt, kdfVersion } = body;
    const keys = { encryptedPrivateKey, publicKeyJwk, kdfSalt, kdfVersion };
    // Fields that the request lacks are dropped, since assigning `undefined` would erase the
    // stored value, such as a public key that was not sent again.
    const given = Object.entries(keys).filter(([, value]) => value !== undefined);
    return { user: { ...Object.assign(accountOf(userId).user, Object.fromEntries(given)) } };
  }

  function saveCopy({ body, userId }: ServerRequest, roomId: string) {
    requireEpoch(roomId, body.keyEpoch);
    const own = membershipOf(roomId, userId);
    own.encryptedCode = String(body.encryptedCode);
    own.invitedEncryptedCode = undefined;
    // Without a history the earlier codes have to stay; once one is sent, it takes their place and
    // they are emptied.
    if (!body.encryptedKeyHistory) return {};
    own.encryptedKeyHistory = String(body.encryptedKeyHistory);
    own.earlierCodes = [];
    return {};
  }

  function storeWrap({ body, userId }: ServerRequest, roomId: string) {
    requireEpoch(roomId, body.keyEpoch);
    const targetId = String(body.targetUserId);
    const { members } = groupOf(roomId);
    // Somebody who is not in the group yet becomes a member here, which is how an invitation and a
    // rekey can share this handler.
    const target = members.get(targetId) ?? { earlierCodes: [] };
    members.set(targetId, target);
    // The first wrap wins: a second one gets a 409 until `rotate` has cleared the codes.
    if (target.encryptedCode || target.invitedEncryptedCode) throw new Refused(409);
    target.invitedEncryptedCode = String(body.encryptedCodeForTarget) || undefined;
    target.inviterPublicKeyJwk = userOf(userId).publicKeyJwk;
    return {};
  }

  function rotate({ body, userId }: ServerRequest, roomId: string) {
    const group = groupOf(roomId);
    if (group.ownerId !== userId) throw new Refused(403);
    // Only the next epoch is accepted. At epoch 1 that is 2, and the same request sent again gets
    // a 409, because 3 is expected by then.
    if (body.newKeyEpoch !== group.keyEpoch + 1) throw new Refused(409);
    for (const member of group.members.values()) {
      const { encryptedCode, invitedEncryptedCode, inviterPublicKeyJwk } = member;
      // Filed under the old epoch, so this has to happen before the epoch is raised and the
      // current codes are cleared.
      const code = { keyEpoch: group.keyEpoch, encryptedCode, invitedEncryptedCode, inviterPublicKeyJwk };
      if (encryptedCode || invitedEncryptedCode) member.earlierCodes.push(code);
      Object.assign(member, { encryptedCode: undefined, invitedEncryptedCode: undefined });
    }
    // Raised before the new codes are stored, because `saveCopy` and `storeWrap` compare the
    // epochs they are given with this one.
    group.keyEpoch += 1;
    saveCopy({ body: toCopy(body, group.keyEpoch), userId, method: '', path: '' }, roomId);
    for (const invite of body.memberInvites as { targetUserId: string }[]) {
      // Without this check `storeWrap` would add a person who is no longer a member.
      if (group.members.has(invite.targetUserId))
        storeWrap({ body: { ...invite }, userId, method: '', path: '' }, roomId);
    }
    return {};
  }

  function toCopy({ callerEncryptedCode, callerKeyHistory }: Record<string, unknown>, keyEpoch: number) {
    return { encryptedCode: callerEncryptedCode, encryptedKeyHistory: callerKeyHistory, keyEpoch };
  }

  // A request that names no epoch passes; one that names another than the current gets a 409.
  function requireEpoch(roomId: string, keyEpoch: unknown) {
    if (keyEpoch !== undefined && keyEpoch !== groupOf(roomId).keyEpoch) throw new Refused(409);
  }

  // Lists who lacks a code in the groups where the asker has one. If Anna has a code and Boris has
  // none, Anna is told of Boris, while Boris gets nothing for that group.
  function openRequests(askerId: string) {
    return [...groups.values()]
      .filter(({ members }) => hasSecret(members.get(askerId)))
      .flatMap(({ id: roomId, members }) =>
        [...members]
          .filter(([, member]) => !hasSecret(member))
          .map(([userId]) => ({ roomId, userId, publicKeyJwk: userOf(userId).publicKeyJwk })),
      );
  }

  function roomsOf(userId: string): WireRoom[] {
    return [...groups.values()]
      .filter(({ members }) => members.has(userId))
      .map(({ id, keyEpoch, ownerId, members }) => {
        const own = structuredClone(members.get(userId)) as Membership;
        return { id, type: 'text', keyEpoch, createdBy: ownerId, lastMessage: null, ...own } as unknown as WireRoom;
      });
  }

  function accountOf(userId: string): Account {
    const account = accounts.get(userId);
    if (!account) throw new Refused(404);
    return account;
  }

  // Gives a shallow copy, so handlers that change the account go through `accountOf`.
  const userOf = (userId: string): OwnUser => ({ ...accountOf(userId).user });

  function recordOf(userId: string) {
    const { encryptedPrivateKey: _, kdfSalt: __, kdfVersion: ___, ...publicUser } = userOf(userId);
    return server.returnsOwnKeys ? userOf(userId) : publicUser;
  }

  const memberOf = (userId: string) => ({ ...userOf(userId), isBot: false }) as unknown as RoomMember;

  function groupOf(roomId: string): Group {
    const group = groups.get(roomId);
    if (!group) throw new Refused(404);
    return group;
  }

  function membershipOf(roomId: string, userId: string): Membership {
    const member = groupOf(roomId).members.get(userId);
    if (!member) throw new Refused(403);
    return member;
  }

  return server;
}

function hasSecret(member: Membership | undefined): boolean {
  return Boolean(member?.encryptedCode || member?.invitedEncryptedCode);
}
