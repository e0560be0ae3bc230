/*
 * Runs a real test server and checks over its routes how the secret of a group is stored, changed,
 * handed on and refused. Anna, boris and vera live through all tests, while each test gets a fresh
 * group at epoch 1, owned by anna. Tests that need somebody outside the group register a further
 * person for themselves. Secrets are plain words such as 'copy 2' or 'wrap 2', so that an expected
 * record shows where each came from. Reading events also empties them, so some tests read them
 * just to start from nothing.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { type Device, makeGroup, PUBLIC_KEY, register } from '../testing/testPerson';
import { startTestServer, type TestServer } from '../testing/testServer';

let server: TestServer;
let anna: Device;
let boris: Device;
let vera: Device;
let roomId: string;

// Only vera gets a key that passes the check for usable ones. Texts such as 'public key of anna'
// are enough for storing wraps, but key-requests leaves out those who have nothing better.
beforeAll(async () => {
  server = await startTestServer();
  anna = await register(server, 'anna');
  boris = await register(server, 'boris');
  vera = await register(server, 'vera', { publicKeyJwk: PUBLIC_KEY });
});
afterAll(async () => {
  for (const device of [anna, boris, vera]) device.leave();
  await server.close();
});
// The people are not renewed, and neither is what the server counts per person, such as the
// allowance for changing secrets.
beforeEach(async () => {
  roomId = await makeGroup(anna, boris, vera);
});

/**
 * The body of a change to the given epoch. Whoever is not listed is left without a secret:
 * rotation(2, boris) holds 'wrap 2' for boris and nothing for vera, whose request then opens.
 */
const rotation = (newKeyEpoch: number, ...invited: Device[]) => ({
  newKeyEpoch,
  callerEncryptedCode: `copy ${newKeyEpoch}`,
  callerKeyHistory: `history before ${newKeyEpoch}`,
  memberInvites: invited.map(({ id }) => ({ targetUserId: id, encryptedCodeForTarget: `wrap ${newKeyEpoch}` })),
});

// Covers the three ways a secret is set aside: as a member's own copy, as a wrap nobody opened,
// and not at all where a key history came along, as with anna.
it('keeps what a member could read when the secret changes, until its history holds it', async () => {
  await boris.post(`/api/rooms/${roomId}/save-encrypted-code`, { encryptedCode: 'copy 1', keyEpoch: 1 });
  await anna.post(`/api/rooms/${roomId}/rotate-key`, rotation(2, boris, vera));
  await anna.post(`/api/rooms/${roomId}/rotate-key`, rotation(3, boris, vera));

  expect(await anna.room(roomId)).toMatchObject({
    keyEpoch: 3,
    encryptedCode: 'copy 3',
    encryptedKeyHistory: 'history before 3',
    earlierCodes: [],
  });
  const wrapped = { invitedEncryptedCode: 'wrap 2', inviterPublicKeyJwk: 'public key of anna' };
  // Boris had saved epoch 1 as a copy but never opened the wrap of epoch 2, so the first is kept
  // as encryptedCode and the second as a wrap with its inviter's key.
  expect(await boris.room(roomId)).toMatchObject({
    encryptedCode: '',
    invitedEncryptedCode: 'wrap 3',
    earlierCodes: [
      { keyEpoch: 1, encryptedCode: 'copy 1' },
      { keyEpoch: 2, ...wrapped },
    ],
  });
  // Vera saved nothing, so even the wrap from her invitation is still a wrap. The later property
  // replaces 'wrap 2' from the spread.
  expect((await vera.room(roomId)).earlierCodes).toEqual([
    { keyEpoch: 1, ...wrapped, invitedEncryptedCode: 'wrap for vera' },
    { keyEpoch: 2, ...wrapped },
  ]);

  const save = (body: object) => boris.call('POST', `/api/rooms/${roomId}/save-encrypted-code`, body);
  // The room is at epoch 3 by now. Taken without a check, this copy would stand in the place of
  // 'wrap 3'.
  expect((await save({ encryptedCode: 'late copy 2', keyEpoch: 2 })).status).toBe(409);
  await save({ encryptedCode: 'copy 3', keyEpoch: 3 });
  // A copy alone doesn't prove that the earlier secrets were merged. Only the next request, which
  // brings a history, clears both rows.
  expect((await boris.room(roomId)).earlierCodes).toHaveLength(2);
  await save({ encryptedCode: 'copy 3', encryptedKeyHistory: 'all', keyEpoch: 3 });
  expect(await boris.room(roomId)).toMatchObject({
    earlierCodes: [],
    encryptedKeyHistory: 'all',
    invitedEncryptedCode: '',
  });
});

it('changes the secret once for each epoch, by the manager, for members', async () => {
  const rotate = (who: Device, body: object) => who.call('POST', `/api/rooms/${roomId}/rotate-key`, body);
  expect((await rotate(boris, rotation(2, vera))).status).toBe(403);
  // The room is at 1, so only 2 is accepted; an epoch can't be skipped.
  expect((await rotate(anna, rotation(3, boris))).status).toBe(409);
  await anna.post(`/api/rooms/${roomId}/kick`, { targetUserId: vera.id });
  // Both ask for epoch 2. The one that comes first raises the room to 2, and the other would then
  // have to name 3. Vera is in both lists but no longer a member, so her wrap is passed over
  // without an error.
  const answers = await Promise.all([rotate(anna, rotation(2, boris, vera)), rotate(anna, rotation(2, boris, vera))]);
  expect(answers.map(({ status }) => status).sort()).toEqual([200, 409]);
  expect((await boris.eventNames()).filter((name) => name === 'room:key-rotated')).toHaveLength(1);
  expect(await vera.eventNames()).toEqual(['room:kicked']);
  expect((await vera.rooms()).map(({ id }) => id)).not.toContain(roomId);
  // Secrets are set aside for the members at that moment, and vera was gone before the change.
  expect(server.rows('SELECT * FROM earlierCodes WHERE roomId = ? AND userId = ?', roomId, vera.id)).toEqual([]);
});

it('lets the first member who answers hand the secret to one who lacks it', async () => {
  // Vera is left out on purpose: with neither copy nor wrap, she has an open request.
  await anna.post(`/api/rooms/${roomId}/rotate-key`, rotation(2, boris));
  expect(await boris.eventNames()).toEqual(['room:key-rotated', 'room:key-request']);
  expect(await vera.eventNames()).toEqual(['room:key-rotated']);
  // She can't answer her own request, as only those who hold a secret are shown any.
  expect((await vera.get('/api/rooms/key-requests')).requests).toEqual([]);
  const { requests } = await boris.get('/api/rooms/key-requests');
  expect(requests).toEqual([{ roomId, userId: vera.id, publicKeyJwk: PUBLIC_KEY }]);

  const rekey = (who: Device, more: object = {}) =>
    who.call('POST', `/api/rooms/${roomId}/rekey`, { targetUserId: vera.id, encryptedCodeForTarget: 'help', ...more });
  // In turn: vera has nothing to give, boris names an outdated epoch, boris succeeds, and anna
  // comes too late because his wrap has closed the request.
  expect((await rekey(vera)).status).toBe(409);
  expect((await rekey(boris, { keyEpoch: 1 })).status).toBe(409);
  expect((await rekey(boris, { keyEpoch: 2 })).status).toBe(200);
  expect((await rekey(anna)).status).toBe(409);
  const given = { invitedEncryptedCode: 'help', inviterPublicKeyJwk: 'public key of boris' };
  expect(await vera.events()).toMatchObject([{ event: 'room:added', payload: { id: roomId, ...given } }]);
});

it('takes a text under an earlier secret only from who cannot seal it again', async () => {
  await anna.post(`/api/rooms/${roomId}/rotate-key`, rotation(2, boris, vera));
  const send = (more: object) => boris.emit('message:send', { roomId, type: 'text', text: 'x', keyEpoch: 1, ...more });
  // Both refusal and success are tried with epoch 1 while the room is at 2: the flag alone makes
  // the difference. With the flag, epoch 2 passes.
  expect(await send({ needsNewestKey: true })).toMatchObject({ ok: false, isKeyOutdated: true });
  expect([await send({ needsNewestKey: true, keyEpoch: 2 }), await send({})]).toEqual([{ ok: true }, { ok: true }]);
});

it('adds nobody with a wrap of an earlier secret', async () => {
  // The server keeps its users between tests, so part of the room id makes the name a new one each
  // time.
  const gleb = await register(server, `gleb${roomId.slice(0, 8)}`);
  await anna.post(`/api/rooms/${roomId}/rotate-key`, rotation(2, boris, vera));
  // An epoch left undefined drops out of the JSON body, and a request that names none is taken to
  // mean the current one.
  const invite = (encryptedCodeForTarget: string, keyEpoch?: number) =>
    boris.call('POST', `/api/rooms/${roomId}/invite`, { targetUserId: gleb.id, encryptedCodeForTarget, keyEpoch });
  expect((await invite('wrap 1', 1)).status).toBe(409);
  expect(await gleb.rooms()).toEqual([]);
  // Empties what the rotation has sent to anna, so that the next check sees the events of the
  // invitation alone.
  await anna.events();
  // An empty wrap still makes gleb a member, but one who lacks the secret, so the holders are
  // asked for it. The second invitation then only fills the gap.
  expect((await invite('')).status).toBe(200);
  expect(await anna.eventNames()).toEqual(['room:members-changed', 'room:key-request']);
  expect((await invite('wrap 2', 2)).status).toBe(200);
  expect(await gleb.room(roomId)).toMatchObject({ invitedEncryptedCode: 'wrap 2', earlierCodes: [] });
  gleb.leave();
});

it('lets only the owner replace the secret of a member', async () => {
  const gleb = await register(server, `gleb${roomId.slice(0, 8)}`);
  const invite = async (from: Device, encryptedCodeForTarget: string) =>
    (await from.call('POST', `/api/rooms/${roomId}/invite`, { targetUserId: gleb.id, encryptedCodeForTarget })).status;
  const secrets = async () => {
    const { encryptedCode, invitedEncryptedCode, inviterPublicKeyJwk } = await gleb.room(roomId);
    return [encryptedCode, invitedEncryptedCode, inviterPublicKeyJwk];
  };
  // Browsers may send a request twice.
  expect([await invite(boris, 'first'), await invite(boris, 'first')]).toEqual([200, 200]);
  for (const member of [boris, vera]) expect(await invite(member, 'wrong')).toBe(403);
  expect(await secrets()).toEqual(['', 'first', 'public key of boris']);
  await gleb.post(`/api/rooms/${roomId}/save-encrypted-code`, { encryptedCode: 'copy' });
  for (const member of [boris, vera]) expect(await invite(member, 'wrong')).toBe(403);
  expect(await invite(anna, '')).toBe(403);
  // Saving a copy clears the wrap and its inviter's key, so gleb holds the secret in one form
  // only.
  expect(await secrets()).toEqual(['copy', '', '']);
  await gleb.events();
  await invite(anna, 'right');
  // A new wrap empties the copy too: gleb has to open the owner's wrap instead of going on with
  // the former secret.
  expect(await secrets()).toEqual(['', 'right', 'public key of anna']);
  expect(await gleb.events()).toMatchObject([{ event: 'room:added', payload: { invitedEncryptedCode: 'right' } }]);
  gleb.leave();
});

// Follows gleb through a chain of givers. A refusal bars its giver until the secret changes or the
// owner steps in, and the last possible wrap can't be refused.
it('takes a refused wrap back, keeps a doubtful one until the next, and gets that from somebody else', async () => {
  const gleb = await register(server, `gleb${roomId.slice(0, 8)}`, { publicKeyJwk: PUBLIC_KEY });
  const invite = (from: Device, encryptedCodeForTarget: string) =>
    from.call('POST', `/api/rooms/${roomId}/invite`, { targetUserId: gleb.id, encryptedCodeForTarget });
  const refuse = async (invitedEncryptedCode: string, isDoubtful = false) =>
    (await gleb.call('POST', `/api/rooms/${roomId}/refuse-key`, { invitedEncryptedCode, isDoubtful })).status;
  const requestsTo = async (who: Device) => (await who.get('/api/rooms/key-requests')).requests.length;
  const rekey = async (who: Device, encryptedCodeForTarget: string) =>
    (await who.call('POST', `/api/rooms/${roomId}/rekey`, { targetUserId: gleb.id, encryptedCodeForTarget })).status;

  await invite(boris, 'doubtful');
  await vera.events();
  // A late refusal must not hit the wrap that has come since.
  expect(await refuse('an earlier one')).toBe(409);
  expect([await refuse('doubtful', true), await refuse('doubtful', true)]).toEqual([200, 200]);
  // The second doubt about the same giver adds no row, so vera is asked once although two refusals
  // succeeded.
  expect(await vera.eventNames()).toEqual(['room:key-request']);
  // Boris is barred as the refused giver, and gleb's doubtful wrap doesn't count as having the
  // secret. That leaves vera.
  expect([await requestsTo(boris), await requestsTo(gleb), await requestsTo(vera)]).toEqual([0, 0, 1]);
  const roomCodes = [{ roomId, encryptedCode: 'copy of the doubtful one' }];
  const keys = { kdfSalt: 'salt', encryptedPrivateKey: 'key', roomCodes };
  await gleb.post('/api/auth/change-password', { oldAuthHash: 'current пароль', newAuthHash: 'new', ...keys });
  // The new password brings a copy of the doubted secret. Storing it would close the request, so
  // the wrap stays and the copy is dropped.
  expect(await gleb.room(roomId)).toMatchObject({ encryptedCode: '', invitedEncryptedCode: 'doubtful' });
  expect([await rekey(boris, 'wrong again'), (await invite(boris, 'wrong again')).status]).toEqual([409, 403]);

  // Without the doubtful flag the refusal removes the wrap at once. It is allowed because anna,
  // who has the secret, hasn't been refused yet.
  expect([await rekey(vera, 'wrong'), await refuse('wrong')]).toEqual([200, 200]);
  expect(await gleb.room(roomId)).toMatchObject({ invitedEncryptedCode: '' });
  expect([await rekey(vera, 'wrong'), await rekey(anna, 'the last one')]).toEqual([409, 200]);
  // Boris and vera are both refused by now, so nobody would be left to ask. The refusal fails, and
  // gleb keeps anna's wrap.
  expect(await refuse('the last one')).toBe(409);
  expect(await gleb.room(roomId)).toMatchObject({ invitedEncryptedCode: 'the last one', secretFrom: anna.id });

  // A change of the secret forgets all refusals, so boris may give again. Gleb isn't in the list
  // and therefore asks anew.
  await anna.post(`/api/rooms/${roomId}/rotate-key`, rotation(2, boris, vera));
  expect(await rekey(boris, 'of the next epoch')).toBe(200);
  expect([await refuse('of the next epoch'), await rekey(anna, 'damaged'), await refuse('damaged')]).toEqual([
    200, 200, 200,
  ]);
  // Anna's wrap has just been refused, but as the owner she may invite again. Storing it lifts the
  // refusal, which closes the request for vera too.
  expect((await invite(anna, 'mended')).status).toBe(200);
  expect([await requestsTo(vera), await rekey(vera, 'wrong')]).toEqual([0, 409]);
  gleb.leave();
});

// Each author has one text that fits among others that don't: boris has one of an earlier epoch,
// one unsealed and one too long before the file name that counts.
it('proves a secret by the oldest text of each author, however much one of them writes', async () => {
  const gleb = await register(server, `gleb${roomId.slice(0, 8)}`);
  const proofs = async () =>
    (await gleb.get(`/api/rooms/${roomId}/key-proofs`)).proofs.map(({ text }: { text: string }) => text);
  const sealed = (text: string) => `e2ee:v1:${text}`;
  await boris.send(roomId, sealed('earlier epoch'));
  await anna.post(`/api/rooms/${roomId}/rotate-key`, rotation(2, boris, vera));
  await anna.send(roomId, sealed('anna'));
  await boris.send(roomId, 'never sealed');
  await boris.send(roomId, sealed('x'.repeat(2000)));
  await boris.send(roomId, 'photo', { fileName: sealed('boris') });
  // However many copies of her text follow, vera takes one place in the answer, since texts are
  // grouped by author.
  server.copyMessage((await vera.send(roomId, sealed('vera'))).id, 1000);
  await anna.post(`/api/rooms/${roomId}/invite`, { targetUserId: gleb.id, encryptedCodeForTarget: 'wrap' });
  // Perhaps with the very secret that is in question.
  await gleb.send(roomId, sealed('gleb'));
  expect((await proofs()).sort()).toEqual(['anna', 'boris', 'vera'].map(sealed));
  gleb.leave();
});

it('asks nobody for the secret of a member whose public key is none', async () => {
  const gleb = await register(server, `gleb${roomId.slice(0, 8)}`);
  // Vera came with a wrap from makeGroup. Leaving and being invited without one makes her lack the
  // secret just as gleb does, so that only their public keys differ.
  await anna.post(`/api/rooms/${roomId}/kick`, { targetUserId: vera.id });
  for (const { id } of [gleb, vera]) await anna.post(`/api/rooms/${roomId}/invite`, { targetUserId: id });
  const { requests } = await boris.get('/api/rooms/key-requests');
  expect(requests).toEqual([{ roomId, userId: vera.id, publicKeyJwk: PUBLIC_KEY }]);
  gleb.leave();
});

it('is not held up by thousands who wait for a secret, nor are others behind them', async () => {
  const gleb = await register(server, `gleb${roomId.slice(0, 8)}`, { publicKeyJwk: PUBLIC_KEY });
  await anna.post(`/api/rooms/${roomId}/invite`, { targetUserId: gleb.id });
  const crowded = await makeGroup(boris, anna);
  const names = 'displayName, searchText, lastSeen';
  const columns = `${names}, publicKeyJwk, encryptedPrivateKey, kdfSalt, kdfVersion, verifierForm, verifier`;
  // Builds 6000 users in one statement, with ids of the room id followed by 1 to 6000. They take
  // the remaining columns from gleb, his usable public key included, so each of them can have an
  // open request.
  server.rows(
    `INSERT INTO users (id, username, ${columns})
       WITH RECURSIVE numbers (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers WHERE n < 6000)
       SELECT ?1 || n, ?1 || n, ${columns} FROM numbers JOIN users ON id = ?2`,
    roomId,
    gleb.id,
  );
  // Finds them by that prefix and puts them straight into the group. Inviting them one by one
  // would take long and send events.
  server.rows(
    `INSERT INTO members (roomId, userId, readAt) SELECT ?, id, 0 FROM users WHERE id LIKE ? || '%'`,
    crowded,
    roomId,
  );
  const begunAt = performance.now();
  await boris.post(`/api/rooms/${crowded}/invite`, { targetUserId: gleb.id });
  expect(performance.now() - begunAt).toBeLessThan(1500);
  const { requests } = await anna.get('/api/rooms/key-requests');
  expect(requests.length).toBeLessThan(100);
  // Requests are ranked within each room, and first ranks go before second ones. Gleb's is the
  // only one in his room, so it comes ahead of nearly all of the crowd and survives the limit.
  expect(requests).toContainEqual({ roomId, userId: gleb.id, publicKeyJwk: PUBLIC_KEY });
  const { members } = await anna.get(`/api/rooms/${crowded}/members?userIds=${gleb.id},${vera.id}`);
  expect(members.map(({ id }: { id: string }) => id)).toEqual([gleb.id]);
  // Anna and boris go on to other tests, where thousands of open requests would still be waiting
  // for them.
  await boris.call('DELETE', `/api/rooms/${crowded}`);
  gleb.leave();
});

it('tells which earlier secrets are still needed, once there are many', async () => {
  const gleb = await register(server, `gleb${roomId.slice(0, 8)}`);
  const id = await makeGroup(gleb, boris);
  const neededEpochs = async () => (await boris.room(id)).neededEpochs;
  for (let epoch = 2; epoch <= 110; epoch += 1) {
    // Sent before the change to this epoch, so the six messages lie under epochs 1 to 6.
    if (epoch <= 7) await gleb.send(id, 'x');
    // The room is still at 100 here, with 99 earlier secrets, and the list is not sent yet.
    if (epoch === 101) expect(await neededEpochs()).toBeUndefined();
    await gleb.post(`/api/rooms/${id}/rotate-key`, rotation(epoch, boris));
  }
  // The room ends at 110, so the newest hundred earlier epochs are 10 to 109. Of those before, 7,
  // 8 and 9 have no message and are missing from the list.
  const newest = Array.from({ length: 100 }, (_, index) => 10 + index);
  expect(await neededEpochs()).toEqual([1, 2, 3, 4, 5, 6, ...newest]);
  // The fourth message is the only one under epoch 4, so with it the need for that secret goes.
  await gleb.call('DELETE', `/api/messages/${(await gleb.get(`/api/rooms/${id}/messages`)).messages[3].id}`);
  expect(await neededEpochs()).toEqual([1, 2, 3, 5, 6, ...newest]);
  gleb.leave();
});

it('lets nobody inflate the room list of another with wraps', async () => {
  const rotate = (epoch: number, length: number) =>
    anna.call('POST', `/api/rooms/${roomId}/rotate-key`, {
      ...rotation(epoch),
      memberInvites: [{ targetUserId: boris.id, encryptedCodeForTarget: 'x'.repeat(length) }],
    });
  // One character over the limit for a wrap. The whole change is undone, which is why the loop can
  // start at epoch 2 again.
  expect((await rotate(2, 1025)).status).toBe(400);
  for (let epoch = 2; epoch <= 160; epoch++) expect((await rotate(epoch, 1024)).status).toBe(200);
  const room = await boris.room(roomId);
  // Each wrap set aside counts 1024 characters and 18 for 'public key of anna', together 1042.
  // After the first short one, 126 of them reach the limit of 128 * 1024, and later ones are no
  // longer kept.
  expect(JSON.stringify(room).length).toBeLessThan(150 * 1024);
  // What was stored first stays; the limit only stops additions. The current wrap is not subject
  // to it.
  expect(room.earlierCodes?.[0]).toMatchObject({ keyEpoch: 1, invitedEncryptedCode: 'wrap for boris' });
  expect(room.invitedEncryptedCode).toHaveLength(1024);

  // What strangers may add, they may add in all rooms together.
  const other = await makeGroup(vera, boris);
  for (let epoch = 2; epoch <= 160; epoch++) {
    const memberInvites = [{ targetUserId: boris.id, encryptedCodeForTarget: 'x'.repeat(1024) }];
    await vera.post(`/api/rooms/${other}/rotate-key`, { ...rotation(epoch), memberInvites });
  }
  // Vera is no friend of boris, so what anna's group has already filled counts here as well. No
  // wrap of this room is set aside, and the record holds little more than the current one.
  expect(JSON.stringify(await boris.room(other)).length).toBeLessThan(5 * 1024);
});

it('lets nobody change secrets without end: all members load their rooms after each', async () => {
  // The allowance is counted per person. Using up anna's here would make her changes fail in the
  // tests that follow.
  const gleb = await register(server, `gleb${roomId.slice(0, 8)}`);
  const id = await makeGroup(gleb, boris);
  const rotate = (epoch: number) => gleb.call('POST', `/api/rooms/${id}/rotate-key`, rotation(epoch, boris));
  let epoch = 1;
  // Stops at the first refusal. With 200 changes in a row and one more a minute, that comes
  // shortly after epoch 200; the bound of 300 keeps the loop finite if no refusal comes.
  while (epoch < 300 && (await rotate(epoch + 1)).status === 200) epoch += 1;
  expect(epoch).toBeGreaterThan(150);
  expect(epoch).toBeLessThan(300);
  gleb.leave();
});

it('lets nobody inflate the own list of rooms: others wait while it is made', async () => {
  const gleb = await register(server, `gleb${roomId.slice(0, 8)}`);
  const encryptedKeyHistory = 'h'.repeat(1024 * 1024);
  const rooms: string[] = [];
  for (let count = 0; count < 5; count += 1) rooms.push(await makeGroup(gleb));
  const save = (id: string) =>
    gleb.call('POST', `/api/rooms/${id}/save-encrypted-code`, { encryptedCode: 'copy', encryptedKeyHistory });
  const rotate = (id: string) =>
    gleb.call('POST', `/api/rooms/${id}/rotate-key`, { ...rotation(2), callerKeyHistory: encryptedKeyHistory });
  const statuses = [];
  for (const id of rooms) statuses.push((await save(id)).status);
  // Four histories of 1024 * 1024 characters fill the limit of 4 MiB exactly, which is still
  // allowed. The fifth goes over it.
  expect(statuses).toEqual([200, 200, 200, 200, 413]);
  expect((await rotate(rooms[4] ?? '')).status).toBe(413);
  // The refusal comes after the epoch was raised within the transaction, so this shows that
  // everything was undone.
  expect(await gleb.room(rooms[4] ?? '')).toMatchObject({ keyEpoch: 1, encryptedKeyHistory: '' });

  // Others may have filled it, by changing the secrets of their groups. The own ones must still change.
  await gleb.post(`/api/rooms/${rooms[4]}/rotate-key`, rotation(2));
  const shared = await makeGroup(boris, gleb);
  // Each change sets aside a wrap for gleb, so his total grows without his doing.
  for (const epoch of [2, 3]) await boris.post(`/api/rooms/${shared}/rotate-key`, rotation(epoch, gleb));
  const merged = { encryptedCode: 'copy 3', encryptedKeyHistory: 'both in one' };
  // The total is over the limit before and after, but merging replaces two wraps with a shorter
  // history. Only growth is refused.
  await gleb.post(`/api/rooms/${shared}/save-encrypted-code`, merged);
  // Sends back what gleb already has. A new password must not fail because others have filled his
  // list.
  const roomCodes = (await gleb.rooms()).map((room) => ({ ...room, roomId: room.id }));
  const keys = { kdfSalt: 'salt', encryptedPrivateKey: 'key', roomCodes };
  await gleb.post('/api/auth/change-password', { oldAuthHash: 'current пароль', newAuthHash: 'new', ...keys });
  gleb.leave();
});

// The history alone takes 1 MiB, so each body is a little larger. Each of the three people uses
// another of the routes that store one: rotating, saving a copy and changing the password.
it('takes a long history wherever one is stored', async () => {
  const encryptedKeyHistory = 'h'.repeat(1024 * 1024);
  const copy = { roomId, encryptedCode: 'copy', encryptedKeyHistory };
  await anna.post(`/api/rooms/${roomId}/rotate-key`, { ...rotation(2), callerKeyHistory: encryptedKeyHistory });
  await boris.post(`/api/rooms/${roomId}/save-encrypted-code`, copy);
  const keys = { kdfSalt: 'salt', encryptedPrivateKey: 'key', roomCodes: [copy] };
  await vera.post('/api/auth/change-password', { oldAuthHash: 'current пароль', newAuthHash: 'new', ...keys });
  for (const device of [anna, boris, vera]) {
    expect((await device.room(roomId)).encryptedKeyHistory).toHaveLength(encryptedKeyHistory.length);
  }
});
