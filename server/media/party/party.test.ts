/*
 * Drives watch parties from outside: signed-in devices call routes and send socket events to a
 * running test server, and the checks read answers, received events and stored files. Each test
 * starts with a new server, three people and one party, kept in the shared variables below. Server
 * time is the real clock plus clockAhead, while intervals are faked, so wait moves both together.
 * Reading a device's events also empties them, so each check sees only what came since the last
 * reading.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import type { EventsFromClient } from '../../../protocol/events';
import { DEMO_TRACK_PATH, type WatchParty, type WatchPartyTrack } from '../../../protocol/media/party';
import { Database } from '../../base/database';
import { type Device, register, signIn } from '../../testing/testPerson';
import { startTestServer, type TestServer } from '../../testing/testServer';
import { sampleFilm, serveBytes, startMediaHost } from '../testing/mediaHost';

const ROOMS = '/api/watch-party/rooms';
const HOUR = 60 * 60 * 1000;
let server: TestServer;
/**
 * Milliseconds. The server's clock reads it at each call, so a new value counts at once.
 */
let clockAhead: number;
/** Anna is the host of a party in the mode "host_only", Boris her guest, Vera her friend outside it. */
let anna: Device;
let boris: Device;
let vera: Device;
let partyId: string;

beforeEach(async () => {
  clockAhead = 0;
  // Must precede the start of the server, which sets its intervals then. Only intervals are faked:
  // timeouts stay real, so requests and polling go on working.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  server = await startTestServer({
    devCode: 'code',
    mediaHosts: ['vk.com'],
    // Leads vk.com to this machine, where a test can run its own media host. Other names get no
    // address.
    resolveHost: async (host) => (host === 'vk.com' ? ['127.0.0.1'] : []),
    now: () => Date.now() + clockAhead,
  });
  [anna, boris, vera] = await Promise.all([
    register(server, 'anna'),
    register(server, 'boris'),
    register(server, 'vera'),
  ]);
  // Requests in both directions make a friendship. Boris and Vera are not friends, which the
  // invitation test needs.
  for (const friend of [boris, vera]) {
    await anna.post('/api/friends/request', { targetUserId: friend.id });
    await friend.post('/api/friends/request', { targetUserId: anna.id });
  }
  partyId = (await anna.post(ROOMS, { name: 'Кино', controlMode: 'host_only' })).party.id;
  // Boris joins second, so he is members[1] in the checks below as long as Anna stays.
  await admit(boris);
  // Throws away the events of the preparation.
  for (const device of [anna, boris, vera]) await device.events();
});
afterEach(async () => {
  for (const device of [anna, boris, vera]) device.leave();
  await server.close();
  // Comes last, because the closing server still has to clear intervals that the fake timers made.
  vi.useRealTimers();
});

/**
 * A function, since partyId is new for each test.
 */
const path = (rest = '') => `${ROOMS}/${partyId}${rest}`;
/**
 * A partyId in the payload wins over the usual one; a test uses that to address another party.
 */
const emit = (device: Device, event: keyof EventsFromClient, payload = {}) =>
  device.emit(event, { partyId, ...payload });
/**
 * Joining as a member changes nothing, so this is a plain read that includes the chat. The one who
 * asks must still be a member.
 */
const party = async (member = boris): Promise<WatchParty> => (await member.post(path('/join'))).party;
const storedFiles = () => readdirSync(join(server.dataFolder, 'parties'));

/**
 * Goes in steps of five seconds, clock first, so that each interval fires at about the time it
 * would see in reality. After a single jump, every firing would see the final time. Seconds that
 * aren't a multiple of five are rounded up: 7 become 10.
 */
function wait(seconds: number): void {
  for (let passed = 0; passed < seconds; passed += 5) {
    clockAhead += 5000;
    vi.advanceTimersByTime(5000);
  }
}

async function admit(friend: Device): Promise<void> {
  await anna.post(path('/invite'), { targetUserId: friend.id });
  await friend.post(path('/join'));
}

/**
 * Adds as the host, who is allowed to in both control modes, and returns the track as the server
 * made it.
 */
async function add(track: object): Promise<WatchPartyTrack> {
  return (await emit(anna, 'wp:queue:add', { track, autoPlay: true })).track as WatchPartyTrack;
}

function upload(device: Device, bytes = sampleFilm()) {
  const form = new FormData();
  form.append('file', new Blob([new Uint8Array(bytes)], { type: 'video/mp4' }), 'Наш фильм.mp4');
  return device.call('POST', path('/upload'), form);
}

describe('coming and going', () => {
  test('only an invited friend gets in', async () => {
    expect((await vera.call('POST', path('/join'))).status).toBe(403);
    // Boris is a member and so may invite, but Vera isn't his friend: that alone causes this
    // refusal.
    expect((await boris.call('POST', path('/invite'), { targetUserId: vera.id })).status).toBe(403);
    await anna.post(path('/invite'), { targetUserId: vera.id });
    expect(await vera.events()).toMatchObject([
      { event: 'wp:invite', payload: { partyName: 'Кино', inviterName: 'anna' } },
    ]);
    // The count is 2, since it leaves out those who are only invited.
    expect(await vera.get(ROOMS)).toMatchObject({
      rooms: [],
      invites: [{ id: partyId, hostName: 'anna', memberCount: 2 }],
    });

    await vera.post(path('/decline'));
    expect((await boris.events()).at(-1)?.payload.party.invitedUserIds).toEqual([]);
    // Declining used up the invitation, so Vera is refused like any stranger again.
    expect((await vera.call('POST', path('/join'))).status).toBe(403);
  });

  test('a leaving host hands over to who is online, and the last one closes the party', async () => {
    await admit(vera);
    // Only Vera has the party open. She therefore follows Anna, although Boris joined before her.
    await emit(vera, 'wp:join-socket');
    await anna.post(path('/leave'));
    expect(await party()).toMatchObject({
      hostUserId: vera.id,
      members: [{ online: false }, { online: true, isHost: true }],
    });
    await vera.post(path('/leave'));
    // Boris became host when Vera left, though he isn't online: he was the only one remaining.
    // With him the party ends, and the answer turns from 403 to 404.
    await boris.post(path('/leave'));
    expect((await boris.call('POST', path('/join'))).status).toBe(404);
  });

  test('a deleted account leaves its parties', async () => {
    await vera.post('/api/dev/activate', { code: 'code' });
    await vera.call('DELETE', `/api/dev/users/${anna.id}`);
    // Nobody is online here, so the role goes to the first member who remains.
    expect(await party()).toMatchObject({ hostUserId: boris.id, members: [{ userId: boris.id }] });
  });

  test('closing reaches the invited, and who missed it', async () => {
    await anna.post(path('/invite'), { targetUserId: vera.id });
    expect((await boris.call('DELETE', path())).status).toBe(403);
    await anna.call('DELETE', path());
    // Also empties the events, so the closing that Boris gets further down is a new one, sent in
    // answer to his late attempt to open the party.
    for (const device of [boris, vera]) expect(await device.eventNames()).toContain('wp:closed');
    expect(await emit(boris, 'wp:join-socket')).toMatchObject({ ok: false });
    expect(await boris.events()).toEqual([{ event: 'wp:closed', payload: { partyId } }]);
  });

  test('a party outlives a restart, but not a day without anybody', async () => {
    await add({ url: (await upload(anna)).body.url });
    // This second upload is never queued, and the cleaning at the restart removes it.
    await upload(anna);
    const before = await party();
    // 23 hours are still less than the day a party may stand empty.
    clockAhead = 23 * HOUR;
    await server.restart();
    expect(await party()).toEqual(before);
    // Polled, as the file may disappear only after the server has started.
    await expect.poll(storedFiles).toHaveLength(1);

    // Counted from the same beginning, not from the restart: reading the party over HTTP doesn't
    // renew its last visit.
    clockAhead = 25 * HOUR;
    await server.restart();
    expect((await boris.get(ROOMS)).rooms).toEqual([]);
    await expect.poll(storedFiles).toEqual([]);
  });
});

describe('control', () => {
  test('a guest without control and a stranger change nothing', async () => {
    const { id: trackId } = await add({ url: 'example.org/film.mp4' });
    const before = await party();
    const attempts: [keyof EventsFromClient, object][] = [
      ['wp:playback:action', { action: 'pause', currentTime: 1 }],
      ['wp:queue:add', { track: { url: DEMO_TRACK_PATH } }],
      ['wp:queue:move', { from: 0, to: 0 }],
      ['wp:queue:remove', { trackId }],
      ['wp:queue:clear', {}],
      ['wp:pause-request:fulfill', {}],
      ['wp:transfer-host', { targetUserId: boris.id }],
      ['wp:mode:set', { controlMode: 'all' }],
    ];
    for (const [event, payload] of attempts) {
      // Boris fails for want of control, Vera because she isn't a member.
      for (const device of [boris, vera]) expect((await emit(device, event, payload)).ok, event).toBe(false);
    }
    // A guest may send these even without control, so only the stranger is tried.
    for (const event of ['wp:join-socket', 'wp:pause-request:toggle', 'wp:chat:send'] as const) {
      expect((await emit(vera, event, { text: 'Привет' })).ok, event).toBe(false);
    }
    // The answer isn't checked. The comparison below shows that title and duration stayed as they
    // were.
    await emit(boris, 'wp:track:update-title', { trackId, title: 'Другое', duration: 5 });
    expect((await upload(boris)).status).toBe(403);
    expect(await party()).toEqual(before);
    expect(await vera.events()).toEqual([]);
  });

  test('the host grants a pause at the position of now', async () => {
    await add({ url: 'example.org/film.mp4' });
    await emit(boris, 'wp:pause-request:toggle');
    expect((await anna.events()).at(-1)?.payload.party.members[1].pauseRequested).toBe(true);
    // The track plays from 0 meanwhile, so the pause has to land at about 3600 seconds.
    clockAhead = HOUR;
    await emit(anna, 'wp:pause-request:fulfill', { targetUserId: boris.id });
    const { playback, members } = await party();
    // A precision of -2 allows a difference of less than 50 seconds, which leaves room for the
    // real time the test takes.
    expect(playback).toMatchObject({ playing: false, baseTime: expect.closeTo(3600, -2), lastActorName: 'anna' });
    expect(members[1]?.pauseRequested).toBe(false);
  });

  test('a request ends with any pause', async () => {
    await add({ url: 'example.org/film.mp4' });
    // Pressed twice before the first one showed.
    for (const isOn of [true, true]) await emit(boris, 'wp:pause-request:toggle', { isOn });
    // Playback goes on after a seek, so the request stays. Only the change from playing to stopped
    // clears it, in saveTimeline.
    await emit(anna, 'wp:playback:action', { action: 'seek', currentTime: 5 });
    expect((await party()).members[1]?.pauseRequested).toBe(true);
    await emit(anna, 'wp:playback:action', { action: 'pause', currentTime: 6 });
    expect((await party()).members[1]?.pauseRequested).toBe(false);
  });

  test('the party goes on without its host, who has a minute to come back', async () => {
    for (const name of ['a', 'b']) await add({ url: `example.org/${name}.mp4` });
    const pass = async (seconds: number) => {
      wait(seconds);
      return (await party()).hostUserId;
    };
    const reportEnd = async () => {
      // Taken fresh each time, so that a refusal can't come from an outdated seq or track.
      const { seq, currentTrackId } = (await party()).playback;
      const report = { action: 'next', fromEnded: true, expectedSeq: seq, expectedTrackId: currentTrackId };
      return (await emit(boris, 'wp:playback:action', report)).ok;
    };

    // As long as nobody has the party open, the absent host keeps the role for any time.
    expect(await pass(600)).toBe(anna.id);
    await emit(boris, 'wp:join-socket');
    expect(await pass(55)).toBe(anna.id);
    // Anna returns after 55 seconds, and her absence is forgotten: ten more minutes change
    // nothing.
    await emit(anna, 'wp:join-socket');
    expect(await pass(600)).toBe(anna.id);
    // With the host present, a guest without control can't move the queue on, even at the end of a
    // track.
    expect(await reportEnd()).toBe(false);

    await emit(anna, 'wp:leave-socket');
    expect(await reportEnd()).toBe(true);
    expect((await party()).playback).toMatchObject({ currentIndex: 1, playing: true });
    // After exactly 60 seconds the role is still Anna's; the next step, at 65, passes it on.
    expect(await pass(60)).toBe(anna.id);
    expect(await pass(5)).toBe(boris.id);
    expect((await party()).chat?.at(-1)?.text).toBe('boris теперь хост');
    expect((await emit(boris, 'wp:playback:action', { action: 'pause', currentTime: 1 })).ok).toBe(true);
  });

  test('in the mode "all" a guest drives, with sound numbers only', async () => {
    await add({ url: 'example.org/film.mp4' });
    await emit(anna, 'wp:mode:set', { controlMode: 'all' });
    // One track is queued, so index 1 is already out of range.
    for (const action of [
      { action: 'seek', currentTime: Number.NaN },
      { action: 'seek', currentTime: 1e300 },
      { action: 'rate', playbackRate: 3 },
      { action: 'select', index: 1 },
      { action: 'rewind' },
    ]) {
      expect((await emit(boris, 'wp:playback:action', action)).ok).toBe(false);
    }
    await emit(boris, 'wp:playback:action', { action: 'seek', currentTime: 42 });
    // Adding the track made seq 1 and this seek made it 2, so the five refused actions didn't
    // count.
    expect((await anna.events()).at(-1)?.payload.party.playback).toMatchObject({ baseTime: 42, seq: 2 });
  });
});

describe('the queue', () => {
  // The lone surrogate in the Vimeo link can't be percent-encoded: encodeURIComponent throws on
  // it. A link without a scheme isn't wrong in itself, as other tests add example.org/film.mp4.
  test.each([
    'javascript:alert(1)',
    'blob:https://example.org/1',
    'data:video/mp4,x',
    'ftp://example.org/film.mp4',
    '//example.org/film.mp4',
    '/api/auth/me',
    'https://vimeo.com/12345/\ud800',
    'привет',
    '2024',
    '',
  ])('refuses the link %j', async (url) => {
    expect(await emit(anna, 'wp:queue:add', { track: { url } })).toMatchObject({ ok: false });
  });

  test("the server alone sets a track's frame and author", async () => {
    const forged = { embedProvider: 'vk', embedUrl: 'https://example.org/', id: 'mine', addedByUserId: boris.id };
    const track = await add({ url: 'example.org:8443/song.mp3', ...forged });
    expect(track).toMatchObject({
      originalSrc: 'https://example.org:8443/song.mp3',
      kind: 'audio',
      addedByUserId: anna.id,
    });
    // Searches the whole track as text, so a forged value would be found under any key.
    expect(JSON.stringify(track)).not.toMatch(/embed|mine/);
    // A Vimeo link does get a frame, but one at Vimeo's player and not the forged address.
    expect((await add({ url: 'vimeo.com/1234', ...forged })).embedUrl).toMatch(/^https:\/\/player.vimeo.com\//);
  });

  test('whoever has added a track may remove it without control, also with a double tap', async () => {
    await emit(anna, 'wp:mode:set', { controlMode: 'all' });
    const { track } = await emit(boris, 'wp:queue:add', { track: { url: 'example.org/film.mp4' } });
    await emit(anna, 'wp:mode:set', { controlMode: 'host_only' });
    const { id: trackId } = track as WatchPartyTrack;
    // The second press finds no such track and still succeeds.
    for (const _press of ['first', 'second'])
      expect(await emit(boris, 'wp:queue:remove', { trackId })).toEqual({ ok: true });
  });

  test('the title follows the acknowledgement', async () => {
    const host = await startMediaHost({
      '/video1_2': serveBytes(Buffer.from('<title>Кино | VK</title>'), 'text/html'),
    });
    const track = await add({ url: `http://vk.com:${host.port}/video1_2` });
    // The acknowledgement doesn't wait for the page: it carries a makeshift title and says that
    // the real one is being looked up.
    expect(track).toMatchObject({ title: 'VK Video (1_2)', titleResolving: true });
    // The site's name is cut from the title. seq stays 1, because a new title is no change of
    // playback.
    await expect.poll(party).toMatchObject({ queue: [{ title: 'Кино', titleResolving: false }], playback: { seq: 1 } });
    host.close();
  });

  test('where the server finds no title, the first real one from a member stays', async () => {
    const { id: trackId } = await add({ url: 'youtu.be/abcdefghijk' });
    await expect.poll(party).toMatchObject({ queue: [{ titleResolving: false }] });
    // The first looks like a makeshift title and the second is blank, so neither is taken. The
    // third stays, and the fourth comes too late.
    for (const title of ['Vimeo (1)', ' ', 'Клип', 'Другое'])
      await emit(boris, 'wp:track:update-title', { trackId, title });
    // The title is settled by now, but a duration is still accepted.
    await emit(anna, 'wp:track:update-title', { trackId, title: 'Клип', duration: 61 });
    expect(await party()).toMatchObject({ queue: [{ title: 'Клип', duration: 61 }], playback: { seq: 1 } });
  });

  // Each case is a way for Anna to stop counting as somebody who might open the link; its name
  // completes the title of the test.
  test.each<[string, (report: object) => unknown]>([
    ['reports it too', (report) => emit(anna, 'wp:track:failed', report)],
    ['closes the party', () => emit(anna, 'wp:leave-socket')],
    ['leaves', () => anna.post(path('/leave'))],
    [
      'has been without a connection for a while',
      async () => {
        anna.leave();
        // The server must have noticed the lost connection before the clock moves, or the waiting
        // time would begin too late.
        await expect.poll(party).toMatchObject({ members: [{ online: false }, { online: true }] });
        wait(20);
        // 20 seconds offline aren't enough, 25 are.
        expect((await party()).playback.currentIndex).toBe(0);
        wait(5);
      },
    ],
  ])('what was queued behind a dead link starts once the last one who might open it %s', async (_case, end) => {
    const dead = await add({ url: 'example.org/gone.mp4' });
    for (const device of [anna, boris]) await emit(device, 'wp:join-socket');
    // The first track started at seq 1, and a report has to name the playback it is about.
    const report = { expectedSeq: 1, expectedTrackId: dead.id };
    await emit(boris, 'wp:track:failed', report);
    await add({ url: 'example.org/film.mp4' });
    // Boris has failed, but Anna has the party open and hasn't reported anything, so the dead link
    // stays current.
    expect((await party()).playback).toMatchObject({ currentIndex: 0, playing: true });
    await end(report);
    expect((await party()).playback).toMatchObject({ currentIndex: 1, playing: true });
  });

  test("a film that somebody's second device can't open plays on, as long as the first is there", async () => {
    const film = await add({ url: 'example.org/film.mkv' });
    await add({ url: 'example.org/next.mp4' });
    const phone = await signIn(server, 'anna');
    // The common cleanup knows only the three devices, so the phone is signed off here.
    onTestFinished(() => phone.leave());
    for (const device of [anna, phone]) await emit(device, 'wp:join-socket');
    await emit(phone, 'wp:track:failed', { expectedSeq: 1, expectedTrackId: film.id });
    wait(60);
    expect((await party()).playback.currentIndex).toBe(0);
    // A phone's line comes and goes, and it doesn't report the same link again.
    phone.socket.disconnect().connect();
    // A new connection has no party open, so the phone must open it again. Its earlier report has
    // to survive the reconnection.
    await emit(phone, 'wp:join-socket');
    // Only the phone is left of Anna's devices, and it has failed, so the queue moves on.
    await emit(anna, 'wp:leave-socket');
    wait(30);
    expect((await party()).playback.currentIndex).toBe(1);
  });

  test('tracks from before they had rows of their own are kept', async () => {
    for (const name of ['a', 'b']) await add({ url: `example.org/${name}.mp4` });
    const before = await party();
    // The server must let go of the database before the test rewrites it.
    await server.stop();
    const database = new Database(join(server.dataFolder, 'qel.db'));
    // Rebuilds the older layout, where the queue and playback lay inside the party's own record.
    const timeline = JSON.stringify({ queue: before.queue, playback: before.playback, movedAtSeq: 1, hasEnded: false });
    // json() makes SQLite store an object here; the bare parameter would end up as a string.
    database.run(`UPDATE parties SET record = json_set(record, '$.timeline', json(?))`, timeline);
    database.run('DROP TABLE partyTracks');
    // Set back so that the next start converts the record again.
    database.run(`UPDATE versions SET version = 1 WHERE part = 'parties'`);
    database.close();
    await server.start();
    expect(await party()).toEqual(before);
  });

  test('a flood of changes is refused in part, and reaches the others as a few states with the last one', async () => {
    // Long links make each state heavy: 20 of them hold about 38,000 characters, so sending one
    // state per seek would show in the sum below.
    for (let count = 0; count < 20; count += 1)
      await add({ url: `https://example.org/${'x'.repeat(1900)}${count}.mp4` });
    await boris.events();
    // A busy machine takes so long for the flood that meanwhile more of it would be allowed.
    const clock = vi.spyOn(performance, 'now').mockReturnValue(performance.now());
    onTestFinished(() => clock.mockRestore());
    const begunAt = Date.now();
    // More than the 300 events allowed in a row, and with the clock held still none are granted
    // anew.
    const seeks = Array.from({ length: 400 }, (_, currentTime) => ({ action: 'seek', currentTime }));
    const answers = await Promise.all(seeks.map((seek) => emit(anna, 'wp:playback:action', seek)));
    expect(answers.find(({ ok }) => !ok)?.error).toMatch(/^Слишком много действий/);

    const { seq } = (await party()).playback;
    expect(seq).toBeGreaterThan(200);
    const states: WatchParty[] = [];
    await expect
      .poll(async () => {
        // Each reading empties the events, so the states are collected over all polls. The last
        // one must show the final seq, even if many between were skipped.
        states.push(...(await boris.events()).map(({ payload }) => payload.party));
        return states.at(-1)?.playback.seq;
      })
      .toBe(seq);
    // No more than a usual line takes.
    const size = states.reduce((sum, state) => sum + JSON.stringify(state).length, 0);
    // Characters per millisecond. 300 states of 38,000 characters would make over 11 million,
    // while a second at this limit allows 3 million.
    expect(size / (Date.now() - begunAt)).toBeLessThan(3000);
  });
});

describe('files', () => {
  // Asks for 8 bytes from offset 4, where an MP4 file names its type, so both the range and the
  // content are checked.
  const load = (url: string, token: string) =>
    fetch(`${server.url}${url}?token=${token}`, { headers: { range: 'bytes=4-11' } });

  test('only members load an upload, and no other party may queue it', async () => {
    const { body } = await upload(anna);
    expect(body).toMatchObject({ title: 'Наш фильм', kind: 'video' });
    const response = await load(body.url, boris.token);
    expect([response.status, response.headers.get('content-type'), await response.text()]).toEqual([
      206,
      'video/mp4',
      'ftypmp42',
    ]);
    // A known person who isn't a member gets 403, an unknown token 401.
    expect((await load(body.url, vera.token)).status).toBe(403);
    expect((await load(body.url, 'wrong')).status).toBe(401);

    const other = (await vera.post(ROOMS, {})).party.id;
    // Vera is a member of the other party, but the file doesn't belong to it, hence 404 and not
    // 403.
    expect((await load(body.url.replace(partyId, other), vera.token)).status).toBe(404);
    expect((await emit(vera, 'wp:queue:add', { partyId: other, track: { url: body.url } })).ok).toBe(false);
  });

  test('what is neither audio nor video is refused by name, and not kept', async () => {
    // The name and the declared type both say video, so only the content can give it away.
    const refused = await upload(anna, Buffer.from('<html>'));
    expect(refused).toEqual({ status: 400, body: { error: expect.stringContaining('Наш фильм.mp4') } });
    expect([...storedFiles(), ...server.uploads()]).toEqual([]);
  });

  test('a file goes with its last entry, and with the party', async () => {
    const { url } = (await upload(anna)).body;
    const unqueued = (await upload(anna)).body;
    const first = await add({ url });
    // Two entries share one file, so removing one must leave the file in place.
    await add({ url });
    // The repeated removal names the same entry and mustn't take the second one with it.
    for (const _press of ['first', 'second'])
      expect(await emit(anna, 'wp:queue:remove', { trackId: first.id })).toEqual({ ok: true });
    expect((await load(url, anna.token)).status).toBe(206);
    await emit(anna, 'wp:queue:clear');
    // The upload that was never queued outlasts the clearing, and goes only with the party.
    await expect.poll(storedFiles).toEqual([unqueued.fileName]);
    await anna.call('DELETE', path());
    await expect.poll(storedFiles).toEqual([]);
  });

  test('the demo track lasts 12 seconds, for anybody signed in', async () => {
    const wav = Buffer.from(await (await fetch(`${server.url}${DEMO_TRACK_PATH}?token=${vera.token}`)).arrayBuffer());
    // A plain WAV header takes 44 bytes and holds the bytes per second at offset 28, so the
    // quotient is the length in seconds.
    expect((wav.length - 44) / wav.readUInt32LE(28)).toBe(12);
    expect((await load(DEMO_TRACK_PATH, '')).status).toBe(401);
  });
});

test('the chat reaches who has the party open, and keeps its last 200 lines', async () => {
  await emit(anna, 'wp:join-socket');
  for (const text of [' ', 'я'.repeat(2001)]) expect((await emit(anna, 'wp:chat:send', { text })).ok).toBe(false);
  await Promise.all(Array.from({ length: 201 }, (_, line) => emit(anna, 'wp:chat:send', { text: ` ${line} ` })));
  expect((await anna.events()).at(-1)?.payload.message).toMatchObject({ kind: 'user', text: '200', senderId: anna.id });
  // Boris is a member but hasn't opened the party, so no chat line is sent to him.
  expect(await boris.eventNames()).not.toContain('wp:chat:message');
  const { chat = [] } = await party();
  expect([chat.length, chat[0]?.text]).toEqual([200, '1']);
});

test('the voice channel is for members, who see it in the state without hearing of every word', async () => {
  const roomId = `wp:${partyId}`;
  expect((await vera.emit('voice:join', { roomId })).ok).toBe(false);
  await boris.emit('voice:join', { roomId });
  expect(await boris.eventNames()).toEqual(['voice:room-state', 'wp:state', 'voice:existing-peers']);
  await boris.emit('voice:update-state', { roomId, speaking: true });
  await boris.emit('voice:update-state', { roomId, muted: true });
  // Three events, but only two states: speaking isn't announced, and the states show it as false
  // throughout.
  expect((await anna.events()).map(({ payload }) => payload.party.members[1])).toMatchObject([
    { inVoice: true, voiceMuted: false },
    { inVoice: true, voiceMuted: true, voiceSpeaking: false },
  ]);

  await anna.emit('voice:join', { roomId });
  // Leaving the party over HTTP also takes Boris out of its voice channel.
  await boris.post(path('/leave'));
  expect(await anna.eventNames()).toContain('voice:peer-left');
  // Read as Anna, since Boris is no longer a member and would be refused.
  expect((await party(anna)).voiceParticipants).toMatchObject([{ userId: anna.id }]);
});
