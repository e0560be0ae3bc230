/*
 * Drives the call events of a running test server through several signed-in devices and checks
 * what each of them hears. The shared devices and their server live for the whole run, while each
 * test gets a new room in `roomId` and so starts with an empty call. Reading a device's events
 * empties them: `heard` and `stateOf` report only what has come since the last reading, and some
 * tests read once beforehand to drop what they don't mean to check.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import type { CallReport } from '../../protocol/calls';
import { type Device, makeGroup, nestedLists, register, signIn } from '../testing/testPerson';
import { startTestServer, type TestServer } from '../testing/testServer';

let server: TestServer;
let anna: Device;
let boris: Device;
let vera: Device;
let stranger: Device;
let roomId: string;

beforeAll(async () => {
  server = await startTestServer();
  anna = await register(server, 'anna');
  boris = await register(server, 'boris', { displayName: 'Борис' });
  vera = await register(server, 'vera');
  stranger = await register(server, 'stranger');
});
afterAll(async () => {
  for (const device of [anna, boris, vera, stranger]) device.leave();
  await server.close();
});
beforeEach(async () => {
  roomId = await makeGroup(anna, boris, vera);
  await stranger.events();
});

/** With the whole record, as clients must not send it. */
const join = (device: Device, more: object = {}) =>
  device.emit('voice:join', {
    roomId,
    user: device.user,
    muted: false,
    deafened: false,
    noiseSuppression: true,
    ...more,
  });
/**
 * The server reads only `to` and `signal` here. The `fromUser` sent along is ignored, since the
 * name comes from the account. `to` is the id of a connection, not of a person.
 */
const signal = (from: Device, to: Device, content: unknown) =>
  from.emit('voice:signal', { to: to.socket.id, signal: content, fromUser: from.user });
const update = (device: Device, report: object) => device.emit('voice:update-state', { roomId, ...report });

const namesOf = (participants: { username: string }[]) => participants.map(({ username }) => username).join();
/** The events of calls, in short. */
async function heard(device: Device): Promise<string[]> {
  return (await device.events()).map(({ event, payload }) => {
    if (event === 'voice:room-state') return `state ${namesOf(payload.participants)}`;
    if (event === 'voice:existing-peers') return `peers ${namesOf(payload.peers)}`;
    return event;
  });
}
async function stateOf(device: Device): Promise<CallReport[]> {
  const states = (await device.events()).filter(({ event }) => event === 'voice:room-state');
  return states.at(-1)?.payload.participants;
}

describe('joining and leaving', () => {
  it('tells the whole room who is in the call, and the newcomer whom to connect to', async () => {
    await join(anna);
    await join(boris);
    // The state goes out before the list of peers, and to members outside the call too. Hence
    // boris has 'state anna' from before he joined, while 'peers' reaches only the connection that
    // joins.
    expect(await heard(anna)).toEqual(['state anna', 'peers ', 'state anna,boris']);
    expect(await heard(boris)).toEqual(['state anna', 'state anna,boris', 'peers anna']);
    expect(await heard(vera)).toEqual(['state anna', 'state anna,boris']);
    expect(await heard(stranger)).toEqual([]);
    expect(namesOf((await vera.room(roomId)).voiceParticipants)).toBe('anna,boris');

    await anna.emit('voice:leave', {});
    expect(await heard(boris)).toEqual(['voice:peer-left', 'state boris']);
    await boris.emit('voice:leave', {});
    expect(await heard(vera)).toEqual(['state boris', 'state ']);
  });

  it('rings nobody without end', async () => {
    // The allowance is counted per account. A person of its own starts with a full one, and using
    // it up doesn't spoil the joins of the shared people.
    const gleb = await register(server, 'gleb');
    const room = { roomId: await makeGroup(gleb, boris) };
    let calls = 0;
    // Leaving empties the call, so each join begins a new one and uses the allowance. With 30 in a
    // row and 0.2 more a second, the refusal comes soon after the thirtieth; the cap of 50 ends
    // the loop should none come.
    while (calls < 50 && (await join(gleb, room)).ok) {
      await gleb.emit('voice:leave', {});
      calls += 1;
    }
    expect(calls).toBeGreaterThan(20);
    expect(calls).toBeLessThan(50);
    gleb.leave();
  });

  it('counts each new press of somebody who is alone, and none of a device that comes back', async () => {
    const gleb = await register(server, 'alone');
    const room = { roomId: await makeGroup(gleb, boris) };
    const press = (pressId: string) => join(gleb, { ...room, pressId });
    // Only the first of these 50 joins uses the allowance: it finds the call empty. The other 49
    // find a seat of the same person with the same `pressId`, which counts as a device coming
    // back.
    for (let time = 0; time < 50; time += 1) expect(await press('first')).toMatchObject({ ok: true });
    let presses = 0;
    while (presses < 50 && (await press(`press ${presses}`)).ok) presses += 1;
    expect(presses).toBeGreaterThan(20);
    expect(presses).toBeLessThan(50);
    await join(boris, room);
    // The allowance is used up by now, but a call with somebody else in it isn't begun anew, so
    // this join needs none.
    expect(await press('in company')).toMatchObject({ ok: true });
    gleb.leave();
  });

  it('takes pages that name no press for one that comes back, and for none that names its own', async () => {
    const phone = await signIn(server, 'anna');
    const laptop = await signIn(server, 'anna');
    await join(laptop, { pressId: 'press' });
    for (const device of [anna, phone]) await join(device);
    const presses = (await vera.room(roomId)).voiceParticipants.map(({ pressId }) => pressId);
    // The laptop's own press comes first. The two joins without one follow: anna gets an invented
    // id, and the phone, of the same account, is given that id again.
    expect(new Set(presses).size).toBe(2);
    expect(presses[2]).toBe(presses[1]);
    for (const device of [phone, laptop]) device.leave();
    await anna.emit('voice:leave', {});
  });

  it('lets only members in, and nobody into the notes to oneself', async () => {
    expect(await join(stranger)).toMatchObject({ ok: false });
    const { room } = await anna.post('/api/rooms/saved', { encryptedCode: 'x' });
    expect(await join(anna, { roomId: room.id })).toMatchObject({ ok: false });
    expect(await stateOf(vera)).toBeUndefined();
  });

  it('knows each device by its connection, which is in one call at most', async () => {
    const phone = await signIn(server, 'anna');
    await join(anna);
    await join(phone);
    expect(namesOf((await vera.room(roomId)).voiceParticipants)).toBe('anna,anna');

    await vera.events();
    const other = await makeGroup(anna, boris);
    await join(phone, { roomId: other });
    // Joining another room gives up the seat in the first, so vera hears that anna's other
    // connection is the only one left.
    expect(await heard(vera)).toEqual(['state anna']);
    expect(namesOf((await boris.room(other)).voiceParticipants)).toBe('anna');
    phone.leave();
    await expect.poll(async () => (await boris.room(other)).voiceParticipants).toEqual([]);
  });

  it('takes out whoever has hung up without a line, and nobody else, on the next connection', async () => {
    const phone = await signIn(server, 'anna');
    await join(anna, { pressId: 'first' });
    await join(boris, { pressId: 'first' });
    // The phone has no seat itself, so its first two requests change nothing: one names a press
    // nobody has, the other names none. The third matches anna's seat, but not that of boris,
    // whose press is the same while the person differs.
    await phone.emit('voice:leave', { roomId, pressId: 'second' });
    await phone.emit('voice:leave', {});
    expect(namesOf((await vera.room(roomId)).voiceParticipants)).toBe('anna,boris');
    await phone.emit('voice:leave', { roomId, pressId: 'first' });
    expect(namesOf((await vera.room(roomId)).voiceParticipants)).toBe('boris');
    phone.leave();
  });

  it('keeps the ten newest devices of one person', async () => {
    const devices = await Promise.all(Array.from({ length: 11 }, () => signIn(server, 'anna')));
    for (const device of devices) await join(device);
    const seated = (await vera.room(roomId)).voiceParticipants.map(({ socketId }) => socketId);
    // With 11 own seats, `slice(0, -10)` picks just the first, the oldest; with 10 or fewer it
    // picks nothing. The joins are awaited one by one, which makes their order certain.
    expect(seated).toEqual(devices.slice(1).map(({ socket }) => socket.id));
    for (const device of devices) device.leave();
    await expect.poll(async () => (await vera.room(roomId)).voiceParticipants).toEqual([]);
  });

  // The ways to end are functions because the table is read before the hooks have set `boris`,
  // `anna` and `roomId`.
  it.each<[string, () => Promise<unknown>]>([
    ['the member leaves the room', () => boris.post(`/api/rooms/${roomId}/leave`)],
    ['the member is removed', () => anna.post(`/api/rooms/${roomId}/kick`, { targetUserId: boris.id })],
    ['the connection breaks', async () => server.dropConnections(boris.id)],
  ])('takes a person out when %s', async (_, end) => {
    await join(anna);
    await join(boris);
    await anna.events();
    await end();
    await expect.poll(async () => namesOf((await anna.room(roomId)).voiceParticipants)).toBe('anna');
    expect(await heard(anna)).toEqual(expect.arrayContaining(['voice:peer-left', 'state anna']));
  });

  it('ends the call with its room', async () => {
    await join(anna);
    await join(boris);
    await anna.call('DELETE', `/api/rooms/${roomId}`);
    await anna.events();
    // The room is gone and can't be asked, so an undelivered signal shows that the seats went with
    // it.
    await signal(boris, anna, { type: 'offer', sdp: 'still there?' });
    expect(await anna.eventNames()).toEqual([]);
  });
});

describe('reports', () => {
  it('takes over what a participant says of itself, and nothing else', async () => {
    await join(anna, { pressId: 'press', screenSharing: true, screenStreamId: '{s}', speaking: true });
    const joined = {
      pressId: 'press',
      userId: anna.id,
      screenSharing: true,
      screenStreamId: '{s}',
      speaking: false,
      noiseSuppression: true,
    };
    expect(await stateOf(vera)).toMatchObject([joined]);

    // `video` and `cameraStreamId` are taken over. `muted` is dropped because a string isn't a
    // boolean, `pressId` is put back to that of the join, and the last three aren't fields of a
    // report, so they are never read.
    await update(anna, {
      video: true,
      cameraStreamId: 'c',
      muted: 'yes',
      pressId: 'another press',
      userId: 'x',
      displayName: 'Чужая',
      isBot: true,
    });
    const reported = { ...joined, video: true, cameraStreamId: 'c', muted: false, displayName: 'anna', isBot: false };
    expect(await stateOf(vera)).toMatchObject([reported]);

    await update(boris, { muted: true });
    expect(await stateOf(vera)).toBeUndefined();
  });
});

describe('signals', () => {
  beforeEach(async () => {
    for (const device of [anna, boris]) await join(device);
    for (const device of [anna, boris, vera]) await device.events();
  });

  it('pass unchanged and in order, with the name of the account but none of its secrets', async () => {
    const signals = [
      { type: 'offer', sdp: 'v=0' },
      { type: 'candidate', candidate: { candidate: 'c', sdpMid: '0' } },
      { type: 'answer', sdp: '' },
    ];
    for (const one of signals) await signal(boris, anna, one);
    const received = (await anna.events()).map(({ payload }) => payload);
    // Built from the account, so the exact comparison fails if a secret of the user is sent along.
    // The candidate comes without it, as only offers and answers name the sender.
    const fromUser = { id: boris.id, username: 'boris', displayName: 'Борис', avatarUrl: '' };
    const from = boris.socket.id;
    expect(received).toEqual([
      { from, signal: signals[0], fromUser },
      { from, signal: signals[1] },
      { from, signal: signals[2], fromUser },
    ]);
  });

  it('reach only people in the same call', async () => {
    const offer = { type: 'offer', sdp: 'v=0' };
    await signal(vera, anna, offer);
    await signal(anna, vera, offer);
    // These two come from a proper seat, so only their content can stop them. The `sdp` alone has
    // 262144 characters, the whole limit, and the rest of the record goes over it.
    await signal(anna, boris, { ...offer, sdp: 'x'.repeat(256 * 1024) });
    await signal(anna, boris, { type: 'candidate', candidate: JSON.parse(nestedLists(100)) });
    await join(vera, { roomId: await makeGroup(vera) });
    await signal(vera, anna, offer);
    for (const device of [anna, boris, vera]) expect(await device.eventNames()).not.toContain('voice:signal');
  });
});
