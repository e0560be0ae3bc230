/*
 * Plays a watch party between a host and a guest and checks that both see the same film at the
 * same place, through lost messages, wrong clocks, broken lines and players that refuse. `invite`
 * and `gather` set the scene on one shared server. A command goes from a viewer to the server and
 * returns to the members as the playback record with a higher `seq`, so tests wait with `soon` or
 * `settle` before they compare. Time is moved by hand: `clock.skip` and `clock.fire` act on one
 * viewer, `serverAheadMs` on the server.
 */
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { synthesizeDemoTrack } from '../../server/media/party/demoTrack';
import { createFakeYtDlp, playableFormat } from '../../server/media/testing/fakeYtDlp';
import { startTestServer, type TestServer } from '../../server/testing/testServer';
import { wide } from '../../src/core/session/layoutPolicy';
import { selectSeekTarget } from '../../src/media/party/partyState';
import { partyStatusOf } from '../../src/media/party/partyStatus';
import { partyScreen } from '../../src/media/party/stage/partyScreen';
import { PLAYER_STATE } from '../../src/media/youtube/driver';
import { clearNotice, noticeStore, standingNotices } from '../../src/widgets/notices/notices';
import { createViewer, type Viewer } from '../testing/session/partyViewer';
import { befriend, type Person, prepare, register } from '../testing/session/person';

vi.mock('../../protocol/crypto/derive', async (load) =>
  (await import('../testing/session/quickKeys')).quicken(await load()),
);

const MINUTES = 60_000;
/**
 * This and the durations below are handed to `clock.fire`, so that no test has to sit through
 * them.
 */
const DRIFT_CHECK_MS = 2500;
const RETURN_MS = 500;
const LONGEST_SEEK_MS = 2000;
/** Longer than anything here waits. */
const SLEEP_MS = 20_000;
const FIRST_REPETITION_MS = 1000;
const ANSWER_TIMEOUT_MS = 12_000;
/**
 * Names under `.invalid` never resolve, so no film can be loaded from the network.
 */
const FILM = 'https://films.invalid/film.mp4';

const ytDlp = createFakeYtDlp();
const people: Person[] = [];
let server: TestServer;
let serverAheadMs = 0;
/**
 * Goes into the usernames, because the tests share one server and a name can be taken once.
 */
let pairs = 0;

beforeAll(async () => {
  // `now` reads the variable at each call, so a test can move the server's clock while it runs.
  server = await startTestServer({ ytDlp: ytDlp.program, now: () => Date.now() + serverAheadMs });
  // The look-up of titles would ask the video services.
  const realFetch = fetch;
  // Requests to the test server pass. Others fail like a network without a way out, so titles stay
  // what the link or the player gives.
  vi.stubGlobal('fetch', ((target, init) =>
    new URL(String(target)).hostname === 'localhost'
      ? realFetch(target, init)
      : Promise.reject(new Error('outside'))) as typeof fetch);
});
// The server's clock is set right again here, so that a jump in one test doesn't reach the next.
afterEach(() => {
  serverAheadMs = 0;
  for (const person of people.splice(0)) person.close();
});
afterAll(async () => {
  vi.unstubAllGlobals();
  await server?.close();
  ytDlp.remove();
});

const soon = <Value>(look: () => Value) => expect.poll(look, { interval: 10 });
/**
 * The playback as this viewer last heard of it. Host and guest can differ for a moment, so it
 * matters whose is read.
 */
const record = (viewer: Viewer) => viewer.state().party?.playback;
const titles = (viewer: Viewer) => viewer.state().party?.queue.map(({ title }) => title);
/**
 * Real audio, since a file that merely has the right ending is refused, as a test below shows.
 */
const sound = (name: string) => new File([new Uint8Array(synthesizeDemoTrack())], name, { type: 'audio/wav' });

/** The host has a party, and the guest an invitation. Their clocks are minutes off, in opposite directions. */
async function invite(guestOptions = {}) {
  pairs += 1;
  const [anna, boris] = await Promise.all([
    register(server, `anna${pairs}`, { displayName: 'Анна' }),
    register(server, `boris${pairs}`, guestOptions),
  ]);
  people.push(anna, boris);
  // The host's clock is 7 minutes fast and the guest's 5 minutes slow. A position worked out from
  // an uncorrected clock would be wrong by hundreds of seconds, which no tolerance below lets
  // pass.
  const [host, guest] = [createViewer(anna, 7 * MINUTES), createViewer(boris, -5 * MINUTES)];
  // The guest starts in the background. Tests that need them in front of the screen bring the
  // device forward themselves.
  boris.device.setForeground(false);
  await prepare([anna, boris], async () => {
    await befriend(anna, boris);
    await host.createParty();
    await host.inviteFriendToParty(boris.id);
    // Waits until the invitation has arrived, as joining is possible by invitation only.
    await soon(() => guest.status().invites).toHaveLength(1);
  });
  return { host, guest, partyId: host.state().party?.id ?? '' };
}

async function gather() {
  const scene = await invite();
  const { host, guest, partyId } = scene;
  await prepare([host.person, guest.person], async () => {
    await guest.joinParty(partyId);
    // The host comes first in the list and the guest second. The host has to see both online, so
    // that commands right after this reach two members.
    await soon(() => host.state().party?.members.map(({ online }) => online)).toEqual([true, true]);
  });
  return scene;
}

/**
 * Not async on purpose of its callers: they use the promise to change something while the link is
 * still on its way.
 */
function addLink(viewer: Viewer, linkText: string): Promise<void> {
  viewer.setView({ linkText });
  return viewer.addLinkToPartyQueue();
}

function say(viewer: Viewer, chatText: string): Promise<void> {
  viewer.setView({ chatText });
  return viewer.sendPartyChat();
}

/** Once it is over, everything that was sent before has reached the server, and its answers both sides. */
async function settle(...viewers: Viewer[]): Promise<void> {
  // One round is not enough. While the host speaks first, commands of the guest may still be under
  // way; after the guest has spoken, too, the server has them all. The second round then brings
  // the results back to both, since messages on one connection keep their order.
  for (const viewer of [...viewers, ...viewers]) await say(viewer, '.');
}

test('an invitation is counted and announced, until it is declined', async () => {
  const { guest, partyId } = await invite({ policy: wide });
  const text = '🎬 Анна пригласил(а) в комнату «Кинозал Анна» (вкладка Приложения)';
  expect(standingNotices.getState()).toMatchObject([{ text, shownMs: 10_000, action: { label: 'Войти в комнату' } }]);
  expect(guest.person.device.notifications.at(-1)).toMatchObject({ body: 'Анна зовёт в «Кинозал Анна»' });

  // A second device of the same guest, to see that declining counts for the person and not for one
  // device.
  const phone = await guest.person.signInElsewhere();
  people.push(phone);
  const invitesOnPhone = () => partyStatusOf(phone.session).store.getState().invites;
  await soon(invitesOnPhone).toHaveLength(1);

  await guest.declineInvite(partyId);
  await soon(invitesOnPhone).toEqual([]);
  // The invitation has three traces: the count, the notice in the app and the notification of the
  // device. Declining has to remove them together.
  expect([guest.status().invites, standingNotices.getState(), guest.person.device.notifications]).toEqual([[], [], []]);
  // Declining uses up the invitation, so the same party is closed to the guest from now on.
  await guest.joinParty(partyId);
  expect(guest.state().notice).toEqual({ kind: 'err', text: 'В эту комнату можно войти только по приглашению' });
});

// `left` is what the name field should hold in the end. When it is empty, it also makes the guest
// join the host's party in the meantime.
test.each([
  ['the next name, typed meanwhile, stays', 'Второй', 'Второй'],
  ['its own name goes, also when another party was asked for meanwhile', 'Первый', ''],
])('while a party is being created, %s', async (_name, typed, left) => {
  const { host, guest, partyId } = await invite();
  guest.setView({ newPartyName: 'Первый' });
  // Not awaited, so that the field can change while the request runs. 'Первый' is the name that
  // was sent: when the field still holds it at the end it is cleared, while 'Второй' was typed
  // later and stays.
  const creating = guest.createParty();
  guest.setView({ newPartyName: typed });
  if (!left) await guest.joinParty(partyId);
  await creating;
  expect(guest.state()).toMatchObject({ newPartyName: left, creating: false });
  await soon(() => guest.status().rooms.map(({ name }) => name)).toContain('Первый');
  // Where another party was asked for later, that one stays open. The new party still exists in
  // the list of rooms.
  expect(guest.state().party?.name).toBe(left ? 'Первый' : host.state().party?.name);
});

test('a party is left for good, even if the server hears of it late', async () => {
  const { host, guest, partyId } = await gather();
  guest.person.line.cut();
  void guest.leaveParty();
  // The guest is out at once, without waiting for the server. The id is remembered as still to be
  // left, until the server has confirmed it.
  expect(guest.state()).toMatchObject({ party: null, leavingIds: [partyId] });
  guest.person.line.mend();
  await soon(() => {
    // Fired in every round of the poll, since the first repetitions may come before the line is
    // back.
    guest.clock.fire(FIRST_REPETITION_MS);
    return host.state().party?.members.length;
  }).toBe(1);
  await soon(() => guest.state().leavingIds).toEqual([]);
  expect(guest.status().rooms).toEqual([]);
});

test('a late joiner whose clock is minutes off starts at the position of now, and drift is corrected', async () => {
  const { host, guest, partyId } = await invite();
  await addLink(host, FILM);
  host.sendPlaybackAction({ action: 'seek', currentTime: 100 });
  await soon(() => record(host)?.baseTime).toBe(100);
  const secondsSinceSeek = () => (Date.now() - (record(host)?.updatedAtMs ?? 0)) / 1000;
  // Enough time has to pass for the film to have moved on. Otherwise a guest who simply starts at
  // 100 would pass, too.
  await soon(secondsSinceSeek).toBeGreaterThan(0.3);

  await guest.joinParty(partyId);
  await settle(guest);
  expect(guest.player.state().playing).toBe(true);
  // 100 from the seek plus at least 0.3 seconds gives 100.3, with a little room for inexact
  // clocks.
  expect(guest.getPartyCurrentTime()).toBeGreaterThan(100.25);
  // From an answer that was held up on one of its ways, the server's time is guessed wrong by up to 0.15 s.
  expect(guest.getPartyCurrentTime()).toBeLessThan(100.15 + secondsSinceSeek());

  guest.player.seek(20);
  // While somebody drags the seek bar, the drift check leaves the player alone: it was moved to 20
  // and stays below 30. Once the bar is let go, the next check brings it back to over 100.
  guest.setView({ seekBarHeld: true });
  guest.clock.fire(DRIFT_CHECK_MS);
  expect(guest.getPartyCurrentTime()).toBeLessThan(30);
  guest.setView({ seekBarHeld: false });
  guest.clock.fire(DRIFT_CHECK_MS);
  expect(guest.getPartyCurrentTime()).toBeGreaterThan(100);
});

test('quick presses of "+10" count together', async () => {
  const { host } = await gather();
  const startedAt = Date.now();
  await addLink(host, FILM);
  const seq = record(host)?.seq ?? 0;
  // Presses once, then waits until the record has advanced by that many answers.
  const jumpTo = async (answers: number) => {
    host.skip(10);
    await soon(() => record(host)?.seq).toBeGreaterThanOrEqual(seq + answers);
  };
  // The first three presses come before any answer is waited for, the fourth after at least one,
  // and then all four must be in. Four times 10 gives at least 40. A fifth would give 50, which
  // the upper limit rules out in a quick run.
  for (const answers of [0, 0, 1, 4]) await jumpTo(answers);
  expect(record(host)?.baseTime).toBeGreaterThanOrEqual(40);
  expect(record(host)?.baseTime).toBeLessThan(45 + (Date.now() - startedAt) / 1000);
});

test('what was chosen on the seek bar shows until the answer, or for a moment where none comes', async () => {
  const { host } = await gather();
  await addLink(host, FILM);
  await settle(host);
  const shown = () => selectSeekTarget(host.state());
  const seekTo = (currentTime: number) => host.sendPlaybackAction({ action: 'seek', currentTime });
  // The second place is chosen before the first answer is back. The bar shows each choice at once.
  for (const place of [100, 200]) {
    seekTo(place);
    expect(shown()).toBe(place);
  }
  // When the bar lets go, the record is already at 200. The answer to the first seek must not end
  // the wait for the second, or the bar would jump back to 100.
  await soon(shown).toBe(null);
  expect(record(host)?.baseTime).toBe(200);

  seekTo(300);
  // Fired right after the seek, before an answer can arrive. The bar stops showing 300 instead of
  // holding on to it.
  host.clock.fire(LONGEST_SEEK_MS);
  expect(shown()).toBe(null);
  host.person.line.cut();
  await host.person.until('the gap', ({ connected }) => !connected);
  // Without a connection no answer can be expected, so the choice isn't shown even for a moment.
  seekTo(400);
  expect(shown()).toBe(null);
});

test('a pause right after a seek keeps the place', async () => {
  const { host } = await gather();
  await addLink(host, FILM);
  host.sendPlaybackAction({ action: 'seek', currentTime: 300 });
  // The player may not have reached the new place yet. A pause that carried its old position would
  // undo the seek.
  host.togglePlayPause();
  await soon(() => record(host)?.playing).toBe(false);
  expect(record(host)?.baseTime).toBeGreaterThanOrEqual(300);
});

test("a quick press also counts while YouTube's player still reports its old position", async () => {
  const { host } = await gather();
  await addLink(host, 'https://youtu.be/ggggggggggg');
  await soon(() => host.youTube.isShown()).toBe(true);
  host.youTube.becomeReady();
  await settle(host);
  const seq = record(host)?.seq ?? 0;
  for (const answers of [1, 2]) {
    host.skip(10);
    await soon(() => record(host)?.seq).toBe(seq + answers);
    // Puts the player's report back to the start, as if it hadn't followed. Counting from there,
    // the second press would end at 10; counting from the record, it ends at 20 or more.
    host.youTube.status.currentTime = 0;
  }
  expect(record(host)?.baseTime).toBeGreaterThanOrEqual(20);
});

test('a state with a lower seq is dropped, one with an equal seq is applied', async () => {
  const { host } = await gather();
  await addLink(host, FILM);
  await settle(host);
  const { party } = host.state();
  if (!party) throw new Error('No party is open');
  const deliver = (name: string, seq: number) => {
    const state = { party: { ...party, name, playback: { ...party.playback, seq } }, serverNowMs: 0 };
    // Hands the state straight to the client's listeners, past the server, so that the test alone
    // decides the `seq`.
    for (const listener of host.person.channel.listeners('wp:state')) listener(state);
  };
  // Equal comes first and renames the party. If the lower one were applied afterwards, the name
  // would be 'lower'.
  deliver('equal', party.playback.seq);
  deliver('lower', party.playback.seq - 1);
  expect(host.state().party?.name).toBe('equal');
});

test('an end that both members report moves the queue by one', async () => {
  const { host, guest } = await gather();
  for (const name of ['a', 'b', 'c']) await addLink(host, `https://films.invalid/${name}.mp4`);
  await settle(host, guest);
  // Both report the end of the same track. If each report counted, the queue would go from a to c
  // instead of b.
  host.player.end();
  guest.player.end();
  await settle(host, guest);
  expect([host, guest].map(({ status }) => status().summary?.trackTitle)).toEqual(['b.mp4', 'b.mp4']);
});

test.each<[string, (host: Viewer) => void, object]>([
  ['is away', (host) => host.person.line.cut(), { online: false }],
  ["can't play this one", (host) => host.youTube.fail(100), { cannotPlay: true }],
])("a guest's player brings the next track while the host %s", async (_case, fail, member) => {
  const { host, guest } = await gather();
  // Takes control away from the guest, so that their player's reports count only where the host's
  // can't come.
  host.toggleControlMode();
  for (const link of ['https://youtu.be/eeeeeeeeeee', FILM]) await addLink(host, link);
  await settle(host, guest);
  guest.player.end();
  await settle(guest);
  // As long as the host is there and can play, the guest's report changes nothing.
  expect(record(guest)?.currentIndex).toBe(0);

  fail(host);
  // The server has to know about the host first. A report that came earlier would be ignored like
  // the one before.
  await soon(() => guest.state().party?.members[0]).toMatchObject(member);
  guest.player.end();
  await soon(() => record(guest)).toMatchObject({ currentIndex: 1, playing: true });
});

test('a film that the host has paused on his device alone still ends for the others', async () => {
  const { host, guest } = await gather();
  host.toggleControlMode();
  for (const link of [FILM, FILM]) await addLink(host, link);
  await settle(host, guest);
  // Stops the film on the host's device and leaves the record playing, so the guest watches on.
  host.pauseHere();
  await settle(host);
  host.clock.fire(DRIFT_CHECK_MS);
  await settle(host);
  expect(record(host)).toMatchObject({ currentIndex: 0, playing: true });

  // The host's stopped player will never report an end. Here it is the time gone by on the clock
  // that moves the queue on.
  host.clock.skip(11 * MINUTES);
  host.clock.fire(DRIFT_CHECK_MS);
  await soon(() => record(guest)).toMatchObject({ currentIndex: 1, playing: true });
});

test.each([`https://rutube.ru/video/${'0'.repeat(32)}/`, 'https://youtu.be/hhhhhhhhhhh'])(
  "somebody's own pause does not end %s, which may go on",
  async (video) => {
    const { host, guest } = await gather();
    for (const link of [FILM, video, FILM]) await addLink(host, link);
    const { id: partyId = '', queue = [] } = host.state().party ?? {};
    // The video stands between two films, so a wrong step forward would show as index 2.
    const found = { trackId: queue[1]?.id ?? '', title: 'Горы', duration: 60 };
    host.person.channel.emit('wp:track:update-title', { partyId, ...found });
    host.sendPlaybackAction({ action: 'next' });
    await settle(host, guest);
    expect(host.player.state()).toMatchObject({ currentTrack: { title: 'Горы' }, duration: 60, playing: true });
    host.pauseHere();
    await settle(host);
    // Two minutes are longer than the 60 seconds the video is said to last. In contrast to the
    // film in the test above, that does not count as its end, and the index stays 1.
    host.clock.skip(2 * MINUTES);
    host.clock.fire(DRIFT_CHECK_MS);
    await settle(host);
    expect(record(host)).toMatchObject({ currentIndex: 1, playing: true });
  },
);

test('a song behind a link that nobody can open starts by itself', async () => {
  const { host, guest } = await gather();
  host.toggleControlMode();
  await addLink(host, 'https://youtu.be/ddddddddddd');
  await soon(() => guest.youTube.isShown()).toBe(true);
  host.youTube.fail(100);
  await addLink(host, FILM);
  await settle(host);
  // One player that fails is not enough to move on, because the guest's may still be able to open
  // the video. With the guest's failure below nobody is left, and the film starts without a press.
  expect(record(host)?.currentIndex).toBe(0);
  guest.youTube.fail(100);
  await soon(() => host.player.state()).toMatchObject({ playing: true, currentTrack: { src: FILM } });
});

test('a guest without control who paused for a call stays paused until the record changes', async () => {
  const { host, guest } = await gather();
  host.toggleControlMode();
  await addLink(host, FILM);
  await soon(() => guest.player.state().playing).toBe(true);

  // Being in a call pauses the guest's player and leaves the record as it is.
  guest.call.setState({ roomId: 'kitchen' });
  guest.clock.skip(10_000);
  guest.clock.fire(DRIFT_CHECK_MS);
  // Ten seconds later the drift check sees a playing record and a silent player, and still doesn't
  // start it: the difference is wanted.
  expect([record(guest)?.playing, guest.player.state().playing]).toEqual([true, false]);

  // The host's jump gives a new record, and that ends the guest's own pause.
  host.skip(10);
  await soon(() => guest.player.state().playing).toBe(true);
});

// Three ways to press play that arrive through different parts of the client, and have to mean the
// same.
test.each<[string, string, (guest: Viewer) => void]>([
  ["the party's own key", FILM, (guest) => guest.togglePlayPause()],
  ['a media key', FILM, (guest) => guest.player.pressMediaKey('play')],
  ["YouTube's own key", 'https://youtu.be/iiiiiiiiiii', (guest) => guest.youTube.change(PLAYER_STATE.playing)],
])("after a pause on this device alone, %s goes on without the host's leave", async (_key, film, press) => {
  const { host, guest } = await gather();
  host.toggleControlMode();
  await addLink(host, film);
  await settle(host, guest);
  guest.youTube.becomeReady();
  guest.pauseHere();
  guest.clock.skip(10_000);
  expect([guest.player.state().playing, guest.status().summary?.playing]).toEqual([false, false]);

  // Going on after one's own pause changes nothing for the others, so it needs no permission.
  press(guest);
  await soon(() => guest.status().summary?.playing).toBe(true);
  expect(guest.player.state().playing).toBe(true);
  // Now the guest is in step with the party again, so the same key asks for a pause for everyone.
  // Without control that is a request to the host, and the film plays on.
  guest.togglePlayPause();
  await soon(() => host.status().summary?.pauseRequestedCount).toBe(1);
  expect(record(guest)?.playing).toBe(true);
});

test('what was missed in a gap arrives afterwards, and what was written in it is given back', async () => {
  const { host, guest } = await gather();
  guest.person.line.cut();
  await guest.person.until('the gap', ({ connected }) => !connected);
  // Resolves although nothing could be sent. The text goes back to its field, and so does the
  // link, so that neither has to be typed again.
  await say(guest, 'Вы где?');
  await addLink(guest, FILM);
  expect(guest.state()).toMatchObject({ chatText: 'Вы где?', linkText: FILM, adding: false, notice: { kind: 'err' } });

  await say(host, 'Начинаю');
  host.addDemoTrackToParty();
  await soon(() => titles(host)).toHaveLength(1);
  guest.person.line.mend();
  await soon(() => guest.state().chat.at(-1)?.text).toBe('Начинаю');
  // The error from the gap goes away once the connection is back and the missed state has arrived.
  expect(guest.state().notice).toBeNull();
  expect(guest.player.state().currentTrack?.src).toContain('/demo/ambient.wav?token=');
});

test('a link whose acknowledgement is lost does not block adding', async () => {
  const { host } = await gather();
  const adding = addLink(host, FILM);
  host.person.line.cut();
  // The field is emptied at once, before any acknowledgement.
  expect(host.state()).toMatchObject({ adding: true, linkText: '' });
  host.clock.fire(ANSWER_TIMEOUT_MS);
  await adding;
  // After the timeout the link returns to the field, and `adding` is released, or no further link
  // could be added.
  expect(host.state()).toMatchObject({ adding: false, linkText: FILM });
  expect(host.state().notice?.text).toBe('Не удалось добавить ссылку в очередь');
});

test('a link that shows in the queue is added, whatever became of its acknowledgement', async () => {
  const { host } = await gather();
  await addLink(host, 'https://films.invalid/first.mp4');
  const acknowledgement = host.person.line.hold('wp:queue:add');
  const adding = addLink(host, FILM);
  // The server has added the link and answered, but the answer is kept back. The queue arrives by
  // another message, and that is proof enough when the timeout fires.
  await acknowledgement.given;
  await soon(() => titles(host)).toEqual(['first.mp4', 'film.mp4']);
  host.clock.fire(ANSWER_TIMEOUT_MS);
  await adding;
  expect(host.state()).toMatchObject({ adding: false, linkText: '', notice: null });
});

test('a refused link waits for its field while another one is typed there', async () => {
  const { host } = await gather();
  const adding = addLink(host, 'ftp://films.invalid/old.mp4');
  // The field is in use when the refusal arrives. The refused link must not overwrite what is
  // typed, and must not be lost either.
  host.setView({ linkText: FILM });
  await adding;
  expect(host.state()).toMatchObject({ linkText: FILM, notice: { kind: 'err' } });
  // With this link added the field is free again, and the refused one returns to it.
  await host.addLinkToPartyQueue();
  expect([host.state().linkText, titles(host)]).toEqual(['ftp://films.invalid/old.mp4', ['film.mp4']]);
});

test('a refusal stays until the same command succeeds', async () => {
  const { host } = await gather();
  const play = () => host.sendPlaybackAction({ action: 'play', currentTime: 0 });
  play();
  await soon(() => host.state().notice?.text).toBe('Очередь пуста');
  host.addDemoTrackToParty();
  await soon(() => titles(host)).toHaveLength(1);
  // Adding a track succeeds, but that is another command. Only a `play` that works takes back the
  // refusal of `play`.
  expect(host.state().notice?.text).toBe('Очередь пуста');
  play();
  await soon(() => host.state().notice).toBeNull();
});

test.each([
  { place: 'in a chat', isShown: false, passing: 'Очередь пуста' },
  { place: 'at the party', isShown: true, passing: undefined },
])('a refusal reaches the person $place', async ({ isShown, passing }) => {
  // `passing` is the notice shown above the rest of the app. It is needed where the party's own
  // notice can't be seen, and would say the same twice where it can.
  const { host } = await gather();
  partyScreen.setState({ isShown });
  // The screen's state is shared by the tests, so it is reset even if this one fails.
  onTestFinished(() => partyScreen.setState({ isShown: false }));
  clearNotice();
  host.togglePlayPause();
  await soon(() => host.state().notice?.text).toBe('Очередь пуста');
  expect(noticeStore.getState()?.text).toBe(passing);
});

test('a refusal is gone from the lobby once its party is closed', async () => {
  const { host } = await gather();
  host.togglePlayPause();
  await soon(() => host.state().notice?.text).toBe('Очередь пуста');
  await host.closeParty();
  expect(host.state()).toMatchObject({ party: null, notice: null });
});

test('an upload whose entry never reaches the queue says so', async () => {
  const { host } = await gather();
  // Swallows the next message to the server and lets later ones through. The file itself is
  // uploaded, but the entry for the queue is lost.
  vi.spyOn(host.person.channel, 'emit').mockReturnValueOnce(host.person.channel);
  await host.uploadFilesToParty([sound('one.wav')]);
  host.clock.fire(ANSWER_TIMEOUT_MS);
  await soon(() => host.state().notice?.text).toBe('Ошибка загрузки файла one.wav');
});

test('an end whose report was lost is reported again', async () => {
  const { host } = await gather();
  for (const name of ['a', 'b']) await addLink(host, `https://films.invalid/${name}.mp4`);
  // Comes after the links, since it swallows whatever is sent next, and that should be the report
  // of the end.
  vi.spyOn(host.person.channel, 'emit').mockReturnValueOnce(host.person.channel);
  host.clock.skip(10 * MINUTES);
  host.player.seek(600);
  host.player.end();
  // The drift check finds a player still standing at its end with an unchanged record, and reports
  // once more.
  host.clock.fire(DRIFT_CHECK_MS);
  await soon(() => record(host)?.currentIndex).toBe(1);
});

test('a state that arrives late does not move the film, and a clock that is set anew is noticed', async () => {
  const { host } = await gather();
  await addLink(host, FILM);
  host.sendPlaybackAction({ action: 'seek', currentTime: 100 });
  await soon(() => host.getPartyCurrentTime()).toBeGreaterThan(100);
  // A copy, so that the change below doesn't touch the client's own state.
  const party = structuredClone(host.state().party);
  if (!party) throw new Error('No party is open');
  // Makes the seek to 100 look five minutes old: 100 + 300 puts the film at 400 or later.
  party.playback.updatedAtMs -= 5 * MINUTES;
  const deliver = (serverNowMs: number) => {
    for (const listener of host.person.channel.listeners('wp:state')) listener({ party, serverNowMs });
    host.clock.fire(DRIFT_CHECK_MS);
  };
  deliver(Date.now());
  expect(host.getPartyCurrentTime()).toBeGreaterThan(400);
  const jumps = [...host.player.jumps];
  // The same record in a message that left the server a minute ago. Taken at its word, it would
  // move the server's time, and the film with it, back by 60 seconds.
  deliver(Date.now() - MINUTES);
  expect(host.player.jumps).toEqual(jumps);

  host.clock.skip(20 * MINUTES);
  deliver(Date.now());
  // The host's clock was 7 minutes fast and is now 20 more, so the server's time is reckoned as
  // the host's minus 27.
  await soon(() => host.state().serverClock.offsetMs / MINUTES).toBeCloseTo(-27, 1);
  host.clock.fire(DRIFT_CHECK_MS);
  // Below 130, the altered record, which gives over 400, is no longer in force, and the 20 minutes
  // haven't been added to the film either.
  expect(host.getPartyCurrentTime()).toBeLessThan(130);
});

test('after a sleep too short for the connection to break, the film catches up', async () => {
  const { host, guest } = await gather();
  await addLink(host, FILM);
  await soon(() => guest.player.state().playing).toBe(true);
  // The time passes on the server and for the guest alike, while the guest's player stands still
  // and no line breaks.
  serverAheadMs = SLEEP_MS;
  guest.clock.sleep(SLEEP_MS);
  expect(guest.getPartyCurrentTime()).toBeLessThan(SLEEP_MS / 1000);
  // Coming back to the foreground is what makes the client look at the time again.
  guest.person.device.setForeground(true);
  await soon(() => guest.getPartyCurrentTime()).toBeGreaterThan(SLEEP_MS / 1000);
});

test('uploads go on after a refused file, and stop when they are cancelled', async () => {
  const { host, guest } = await gather();
  // The second file is plain text under an audio name. It is refused by itself, and its notice
  // stays while the third goes through.
  await host.uploadFilesToParty([sound('one.wav'), new File(['text'], 'two.mp3'), sound('three.wav')]);
  await soon(() => titles(guest)).toEqual(['one', 'three']);
  expect(host.state().notice?.text).toBe('Файл «two.mp3» — не аудио и не видео');

  const uploading = host.uploadFilesToParty([sound('four.wav'), sound('five.wav')]);
  expect(host.state().upload).toEqual({ fileName: 'four.wav', pct: 0 });
  // Cancels the whole batch: the second file, which hasn't begun, must not follow.
  host.cancelUpload();
  await uploading;
  // Gives an entry that had slipped through the time to show in the queue before the titles are
  // compared.
  await settle(host);
  expect(host.state()).toMatchObject({ adding: false, upload: null, notice: { text: 'Загрузка файла отменена' } });
  expect(titles(host)).toEqual(['one', 'three']);
});

// The last column is the notice the guest gets. Whoever leaves or signs out by their own choice is
// told nothing.
test.each<[string, (host: Viewer, guest: Viewer) => unknown, string | undefined]>([
  ['the host closes it', (host) => host.closeParty(), 'Комната была закрыта хостом'],
  ['the guest leaves', (_host, guest) => guest.leaveParty(), undefined],
  ['the guest signs out', (_host, guest) => guest.person.session.logout(), undefined],
  [
    'the guest leaves on another device',
    async (host, guest) => {
      const other = createViewer(await guest.person.signInElsewhere());
      people.push(other.person);
      await other.joinParty(host.state().party?.id ?? '');
      await other.leaveParty();
    },
    undefined,
  ],
  [
    'the guest has left during a gap',
    async (host, { person }) => {
      // The guest's first device misses the leaving altogether. It learns of it when the line is
      // back and the server no longer knows it as a member.
      person.line.cut();
      const other = createViewer(await person.signInElsewhere());
      people.push(other.person);
      await other.joinParty(host.state().party?.id ?? '');
      await other.leaveParty();
      person.line.mend();
    },
    'Вы не участник этой комнаты',
  ],
])('party, player and voice end when %s', async (_name, end, notice) => {
  const { host, guest } = await gather();
  await addLink(host, FILM);
  await guest.joinPartyVoice();
  // Film and voice must both be running, or their ending below would prove nothing.
  await soon(() => guest.player.state().playing).toBe(true);
  expect(guest.state().voice.joined).toBe(true);

  await end(host, guest);
  await soon(() => guest.status().summary).toBeNull();
  expect(guest.state()).toMatchObject({ party: null, chat: [], voice: { joined: false } });
  expect(guest.state().notice?.text).toBe(notice);
  expect([guest.player.state().currentTrack, guest.call.getState().roomId]).toEqual([null, null]);
});

test('a close that fails says so', async () => {
  const { host } = await gather();
  host.person.line.cut();
  await host.closeParty();
  expect(host.state().notice).toEqual({ kind: 'err', text: 'Не удалось закрыть комнату' });
});

test("YouTube's player tells its title and a person's pause, but not its answers to commands", async () => {
  const { host, guest } = await gather();
  await addLink(host, 'https://youtu.be/aaaaaaaaaaa');
  host.sendPlaybackAction({ action: 'pause', currentTime: 40 });
  await soon(() => record(guest)?.baseTime).toBe(40);
  // Should stay the same while the guest's player starts up: its answers to commands must not
  // become commands to the party.
  const seq = record(guest)?.seq;

  // The seek starts the player for a moment, against the record.
  guest.youTube.becomeReady();
  await settle(guest, host);
  expect(guest.youTube.status).toMatchObject({ state: PLAYER_STATE.paused, currentTime: 40 });
  expect(host.state().party).toMatchObject({ playback: { seq }, queue: [{ title: 'Клип', duration: 300 }] });

  // Two seconds later the change is no longer taken for an answer to the client's own command, but
  // for a person's press, and the party goes on from 40.
  guest.clock.skip(2000);
  guest.youTube.change(PLAYER_STATE.playing);
  await soon(() => record(host)).toMatchObject({ playing: true, baseTime: 40 });
});

test("a phone that locks its screen pauses YouTube's player for nobody else, and returns to the party", async () => {
  const { host, guest } = await gather();
  await addLink(host, 'https://youtu.be/fffffffffff');
  await soon(() => guest.youTube.isShown()).toBe(true);
  guest.person.device.setForeground(true);
  guest.youTube.becomeReady();
  await settle(guest);
  guest.clock.skip(2000);

  const seq = record(host)?.seq;
  const lockScreen = async () => {
    // The device goes into the background before the player pauses. That order is how the client
    // can tell the phone's pause from a person's.
    guest.person.device.setForeground(false);
    guest.youTube.change(PLAYER_STATE.paused);
    await settle(guest, host);
    guest.clock.skip(60_000);
  };
  await lockScreen();
  guest.person.device.setForeground(true);
  expect(guest.youTube.status.state).toBe(PLAYER_STATE.playing);
  // The same `seq` as before the lock: neither the pause nor the return was sent to the party.
  expect(record(host)).toMatchObject({ playing: true, seq });

  await lockScreen();
  // This time the host pauses while the guest is away, so coming back must not start the film
  // again.
  host.sendPlaybackAction({ action: 'pause', currentTime: 70 });
  await soon(() => record(guest)?.playing).toBe(false);
  guest.person.device.setForeground(true);
  // The player starts by itself on return. It is stopped again to match the record, and the start
  // is not passed on as the guest's wish.
  guest.youTube.change(PLAYER_STATE.playing);
  await settle(guest, host);
  guest.clock.fire(RETURN_MS);
  expect(guest.youTube.status.state).toBe(PLAYER_STATE.paused);
  expect(record(host)?.playing).toBe(false);
});

test("a video that may not be embedded plays from the server's stream, or says why not", async () => {
  const { host, guest } = await gather();
  await addLink(host, 'https://youtu.be/bbbbbbbbbbb');
  // No stream has been prepared for this video, so the way round through the server fails as well,
  // and the message gives a reason after its first sentence.
  host.youTube.fail(150);
  expect(host.state().youTubeServerLoading).toBe(true);
  await soon(() => host.state().youTubeError?.message).toMatch(/^Владелец видео запретил .* сайтах\. \S/);
  host.youTube.fail(150);
  expect(host.state().youTubeError?.message).toContain('(код 150)');

  await addLink(host, 'https://youtu.be/ccccccccccc');
  // Has to be in place before the player fails, since the failure is what makes the client ask the
  // server.
  ytDlp.answer('ccccccccccc', { title: 'С сервера', formats: [playableFormat(FILM)] });
  host.sendPlaybackAction({ action: 'next' });
  await soon(() => host.state().youTubeVideoId).toBe('ccccccccccc');
  host.youTube.fail(150);
  await soon(() => titles(guest)?.[1]).toBe('С сервера');
  expect(host.player.state().currentTrack?.src).toContain('/api/media/');
  // Just the host's player has failed, so just the host changes to the stream. The guest keeps
  // YouTube's player, though the title reaches both.
  expect([host.youTube.isShown(), guest.youTube.isShown()]).toEqual([false, true]);
});
