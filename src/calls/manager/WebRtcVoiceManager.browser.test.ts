/*
 * Holds whole calls between several people in one page, over real peer connections and the
 * browser's own devices, with a test room to carry their messages. `join` makes a person, keeps
 * them in `people` and starts their manager; `afterEach` makes everybody leave, even when a test
 * broke off halfway. The connection class and `getUserMedia` are wrapped to record each connection
 * and track, and that is where the tests see what was replaced, closed or left open. Results
 * arrive in their own time, so they are mostly polled for with `soon`.
 */
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { chosenDevices } from '../../devices/chosenDevices';
import type { VoiceLinkStats } from './link/statistics';
import type { CreateMicrophonePipeline } from './microphonePipeline';
import { createPerson, type TestPerson, untilHeard } from './testing/testPeople';
import { openLiveRoom, type TestRoom } from './testing/testRoom';

let room: TestRoom;
let people: TestPerson[];
let connections: RTCPeerConnection[];
/** Everything that any device gave. */
let captured: MediaStreamTrack[];

/**
 * Both originals are taken before anything is stubbed. Looked up from within the stubs, the names
 * would lead back to the stubs.
 */
const RealConnection = RTCPeerConnection;
const openDevice = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);

beforeEach(() => {
  room = openLiveRoom();
  people = [];
  connections = [];
  captured = [];
  vi.stubGlobal(
    'RTCPeerConnection',
    class extends RealConnection {
      constructor(configuration: RTCConfiguration) {
        // Both ends live in one page and reach each other directly, so no outside server is asked
        // for a way.
        super({ ...configuration, iceServers: [] });
        connections.push(this);
      }
    },
  );
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(async (constraints) => {
    const stream = await openDevice(constraints);
    // Only what passes through here is recorded. A test that replaces the answer with a stream of
    // its own has to do without `captured` or add to it, as `createScreen` does.
    captured.push(...stream.getTracks());
    return stream;
  });
});

afterEach(() => {
  // Tests often leave by themselves before this, so `leave` has to bear being called twice.
  for (const { manager } of people) manager.leave();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

async function join(id: string, config: Parameters<typeof createPerson>[2] = {}): Promise<TestPerson> {
  const person = createPerson(room, id, config);
  // Comes before the wait, so that a test can reach the person while the microphone is still
  // opening.
  people.push(person);
  await person.manager.start();
  return person;
}

/** Sooner or later: six devices in one page take their time on a busy machine. */
const soon = <Value>(look: () => Value) => expect.poll(look, { timeout: 30_000 });

const players = () => [...document.querySelectorAll('audio')];
const heard = () => players().map(({ srcObject }) => srcObject as MediaStream);
const kinds = ({ videos }: TestPerson) => videos.map(({ kind }) => kind).join();
const live = () => captured.filter(({ readyState }) => readyState === 'live');

/** All voices that should be there can be heard. */
async function expectVoices(count: number): Promise<void> {
  // Each person has a player for every other one: two people make 2, three make 3 × 2 = 6. The
  // sound of a shared screen adds one more for whoever receives it.
  await soon(() => players().length).toBe(count);
  await Promise.all(heard().map(untilHeard));
}

/** Sounds without a pause, unlike the test microphone. */
function createTone(): MediaStreamAudioDestinationNode {
  const context = new AudioContext();
  const destination = context.createMediaStreamDestination();
  const tone = new OscillatorNode(context);
  tone.connect(destination);
  tone.start();
  return destination;
}

/** Pictures that change and a tone. */
function createScreen(): MediaStream {
  const tone = createTone();
  const canvas = document.createElement('canvas');
  const brush = canvas.getContext('2d');
  let shade = 0;
  const painting = setInterval(() => {
    // Runs 0, 40 and so on to 240, then 280 % 255 = 25. Each step differs from the last, because a
    // canvas that doesn't change gives no new pictures.
    shade = (shade + 40) % 255;
    if (brush) brush.fillStyle = `rgb(${shade} 0 0)`;
    brush?.fillRect(0, 0, canvas.width, canvas.height);
  }, 40);
  const stream = new MediaStream([...canvas.captureStream().getTracks(), ...tone.stream.getTracks()]);
  const [picture] = stream.getVideoTracks();
  // Bound before `stop` is replaced below, or the replacement would call itself.
  const stop = picture?.stop.bind(picture);
  if (picture) {
    // Whoever stops the picture ends the painting and the tone with it; the interval would
    // otherwise run on through the following tests.
    picture.stop = () => {
      clearInterval(painting);
      void (tone.context as AudioContext).close();
      stop?.();
    };
  }
  captured.push(...stream.getTracks());
  return stream;
}

/** Pictures keep coming. */
async function expectMoving(stream: MediaStream | null | undefined): Promise<void> {
  const video = document.createElement('video');
  // Browsers let a muted video play without a click.
  video.muted = true;
  video.srcObject = stream ?? null;
  await video.play();
  // One frame could be the last of a picture that stands still; a second one shows that more are
  // coming.
  for (let frame = 0; frame < 2; frame += 1) {
    await new Promise((resolve) => video.requestVideoFrameCallback(resolve));
  }
  video.srcObject = null;
}

/** A page can't cut its own network, so the connection only says what it says then, until it is mended. */
function reportState(connection: RTCPeerConnection | undefined, state: RTCPeerConnectionState): () => void {
  if (!connection) throw new Error('No connection');
  // Only this one object is changed, and only what it says. The event makes the manager look, and
  // the returned function gives the real state back and makes it look again.
  const report = vi.spyOn(connection, 'connectionState', 'get').mockReturnValue(state);
  connection.dispatchEvent(new Event('connectionstatechange'));
  return () => {
    report.mockRestore();
    connection.dispatchEvent(new Event('connectionstatechange'));
  };
}

describe('a call', () => {
  it('lets people hear each other and leaves nothing behind', async () => {
    const anna = await join('a');
    const boris = await join('b', { noiseSuppression: true });
    await expectVoices(2);
    const vera = await join('c');
    await expectVoices(6);
    expect([anna, boris, vera].flatMap(({ errors }) => errors)).toEqual([]);

    boris.manager.leave();
    await expectVoices(2);
    anna.manager.leave();
    vera.manager.leave();
    // Checked without waiting: `leave` has to remove the players and stop the tracks before it
    // returns. Only the room hears of it later.
    expect([players(), live()]).toEqual([[], []]);
    expect(connections.filter(({ signalingState }) => signalingState !== 'closed')).toEqual([]);
    await soon(() => room.participants).toEqual([]);
  });

  it('tells the others no secrets of the account', async () => {
    const socket = room.connect('a');
    const emit = vi.spyOn(socket, 'emit');
    const account = { id: 'user a', username: 'a', displayName: 'a', avatarUrl: '', encryptedPrivateKey: 'secret' };
    await join('b');
    await join('c', { socket, currentUser: account });
    const said = () => JSON.stringify(emit.mock.calls);
    // Waits until an offer was sent. Looking for the secret before that would succeed merely
    // because nothing had been said.
    await soon(said).toContain('"offer"');
    expect(said()).toContain('"displayName":"a"');
    expect(said()).not.toContain('secret');
  });

  it('that is left while the microphone opens was never joined', async () => {
    const joining = join('a');
    // `start` is still pending here, so the microphone arrives after the person has left. It must
    // be closed then, and the room must never list them.
    people[0]?.manager.leave();
    await joining;
    expect([room.participants, live()]).toEqual([[], []]);
  });

  it('moves to the default output when its headphones are unplugged', async () => {
    const list = vi.spyOn(navigator.mediaDevices, 'enumerateDevices');
    const plug = async (...ids: string[]) => {
      list.mockResolvedValue(ids.map((deviceId) => ({ kind: 'audiooutput', deviceId, label: '' }) as MediaDeviceInfo));
      navigator.mediaDevices.dispatchEvent(new Event('devicechange'));
      // Everything that follows the answer is done by then.
      await new Promise((resolve) => setTimeout(resolve));
      return chosenDevices.getState().outputId;
    };
    // The chosen output is shared by all tests in this module, so it is put back even if this one
    // fails.
    onTestFinished(() => chosenDevices.set({ outputId: 'default' }));
    chosenDevices.set({ outputId: 'headphones' });
    const { manager } = await join('a');
    // The headphones are still in the list, so other devices coming along must not change the
    // choice.
    expect(await plug('speakers', 'headphones', 'television')).toBe('headphones');
    expect(await plug('speakers', 'television')).toBe('default');

    manager.leave();
    chosenDevices.set({ outputId: 'headphones' });
    // The headphones are missing again, but the call is over: a manager that has left must no
    // longer touch the choice.
    expect(await plug('speakers')).toBe('headphones');
  });

  it('leaves no join or state in the queue of a channel that is offline', async () => {
    // Changes the socket itself, so the manager and the test see the same `connected`.
    const socket = Object.assign(room.connect('a'), { connected: false });
    const emit = vi.spyOn(socket, 'emit');
    const { manager } = await join('a', { socket });
    manager.setMute(true);
    expect(emit).not.toHaveBeenCalled();

    socket.connected = true;
    // The mute was never sent, so joining has to carry it: the room then lists the person as muted
    // from the start.
    manager.rejoin();
    await soon(() => room.participants).toMatchObject([{ socketId: 'a', muted: true }]);
  });

  it.each([
    { where: 'a direct chat', isDirect: true },
    { where: 'a group', isDirect: false },
  ])('in $where begins anew when nobody was there any more: $isDirect', async ({ isDirect }) => {
    // Joining anew shows as another `pressId` in the room, so comparing it before and after tells
    // whether that happened.
    const press = () => room.participants.find(({ socketId }) => socketId === 'a')?.pressId;
    // Only an entry in the room, with no manager behind it. It never answers, so no call with it
    // comes about.
    room.enter({ socketId: 'b', userId: 'user b' });
    await join('a', { isDirect });
    await soon(() => connections.length).toBe(1);
    const before = press();
    room.post('a', 'voice:peer-left', { socketId: 'b' });
    await new Promise((resolve) => setTimeout(resolve));
    // In a direct chat the id must have changed, in a group it must still be the same.
    expect(press() !== before).toBe(isDirect);
  });

  it('that comes back in the middle of a sentence shows that somebody speaks', async () => {
    const { stream } = createTone();
    // The tone has no pauses, so between the first report of speaking and the rejoining nothing
    // changes that would cause a new report.
    vi.mocked(navigator.mediaDevices.getUserMedia).mockResolvedValue(stream);
    const socket = room.connect('a');
    const emit = vi.spyOn(socket, 'emit');
    const { manager } = await join('a', { socket, noiseSuppression: false });
    // Messages that carry `speaking` become `speaks`, whatever their event is called; the others
    // keep their event name.
    const said = () => emit.mock.calls.map(([event, payload]) => (payload && 'speaking' in payload ? 'speaks' : event));
    await soon(() => said().at(-1)).toBe('speaks');
    emit.mockClear();
    manager.rejoin();
    // The order counts: first the join, then at once the speaking. Without the second message the
    // others would see silence until the next pause.
    expect(said()).toEqual(['voice:join', 'speaks']);
  });

  it('carries camera, screen and its sound beside the voice', async () => {
    const acquireScreenStream = async () => createScreen();
    // The two are awaited in turn, so Anna is in the room before Boris joins.
    const [anna, boris] = [await join('a', { acquireScreenStream }), await join('b', { acquireScreenStream })];
    await expectVoices(2);

    // Both switch at the same moment, so both sides want to negotiate at once and their offers can
    // cross.
    await Promise.all([anna.manager.toggleCamera(), boris.manager.toggleCamera()]);
    await soon(() => [kinds(anna), kinds(boris)]).toEqual(['camera', 'camera']);
    await Promise.all([anna.manager.toggleScreenShare(), boris.manager.toggleScreenShare()]);
    await soon(() => [kinds(anna), kinds(boris)]).toEqual(['camera,screen', 'camera,screen']);
    // Two voices and the sound of two screens.
    await expectVoices(4);
    for (const { stream } of [...anna.videos, ...boris.videos]) await expectMoving(stream);

    // There and back: the pictures of the second test camera can't be sent.
    const shown = anna.videos[0]?.stream;
    expect([await boris.manager.switchCamera(), await boris.manager.switchCamera()]).toEqual(['environment', 'user']);
    // `shown` was taken before the switch. If it still moves, the new pictures flow in the stream
    // that Anna already had, and she needs no new one.
    for (const stream of [shown, boris.state.cameraStream]) await expectMoving(stream);

    await Promise.all([anna.manager.toggleScreenShare(), boris.manager.toggleCamera()]);
    await soon(() => [kinds(anna), kinds(boris)]).toEqual(['screen', 'camera']);
    // Anna's screen is gone with its sound, Boris's is still shared: 4 − 1 = 3.
    await expectVoices(3);
    await anna.manager.toggleScreenShare();
    await soon(() => kinds(boris)).toBe('camera,screen');
    await expectVoices(4);
  });

  it('finds a new way when the old one breaks, and joins again with everything as it was', async () => {
    const onStatsChange = vi.fn<(stats: VoiceLinkStats) => void>();
    const quality = () => onStatsChange.mock.lastCall?.[0].quality;
    const [anna, boris] = [await join('a'), await join('b', { onStatsChange })];
    await anna.manager.toggleCamera();
    await soon(() => kinds(boris)).toBe('camera');
    // This name in the description changes when the connection looks for a new way, so a different
    // one proves a restart of that search.
    const nameOfWay = () => /a=ice-ufrag:.*/.exec(connections[0]?.currentLocalDescription?.sdp ?? '')?.[0];
    const before = nameOfWay();
    await soon(() => connections.map(({ connectionState }) => connectionState)).toEqual(['connected', 'connected']);
    const mend = reportState(connections[0], 'disconnected'); // his: the newcomer calls
    await soon(nameOfWay).not.toBe(before);
    // Forgets the earlier reports, so that `poor` can only come from the broken state.
    onStatsChange.mockClear();
    await soon(quality).toBe('poor');
    mend();
    await soon(quality).not.toBe('poor');
    await expectVoices(2);
    // Still the same two: the break was mended within the connections and not by replacing them.
    expect(connections).toHaveLength(2);

    anna.manager.setMute(true);
    anna.manager.rejoin();
    // Joining again gives both sides a new connection, 2 + 2 = 4, as the list also keeps the
    // closed ones.
    await soon(() => connections.length).toBe(4);
    await soon(() => kinds(boris)).toBe('camera');
    expect(room.participants.find(({ socketId }) => socketId === 'a')).toMatchObject({ muted: true, video: true });
  });

  it.each<[string, (connection: RTCPeerConnection | undefined, anna: TestPerson) => unknown]>([
    ['fails', (connection) => reportState(connection, 'failed')],
    [
      'refuses a description',
      (connection, anna) => {
        const refusal = new DOMException('Failed to set SSL role for the transport.', 'InvalidAccessError');
        // Nothing happens until a description arrives. Anna's sharing brings one about, and the
        // refusal then meets the connection while it is in use.
        if (connection) vi.spyOn(connection, 'setRemoteDescription').mockRejectedValue(refusal);
        return anna.manager.toggleScreenShare();
      },
    ],
  ])('replaces a connection that %s, on both sides and with everything that flowed', async (_, happen) => {
    vi.spyOn(console, 'warn').mockReturnValue();
    const anna = await join('a', { acquireScreenStream: async () => createScreen() });
    const boris = await join('b');
    await anna.manager.toggleCamera();
    await soon(() => kinds(boris)).toBe('camera');
    await soon(() => connections.map(({ connectionState }) => connectionState)).toEqual(['connected', 'connected']);
    await happen(connections[0], anna);
    // The first two are the broken pair; from the third on come the replacements.
    await soon(() => connections.map(({ connectionState }) => connectionState).slice(2)).toEqual([
      'connected',
      'connected',
    ]);
    expect(connections.map(({ signalingState }) => signalingState).slice(0, 2)).toEqual(['closed', 'closed']);
    // Only the second case shares a screen, so what must flow again depends on the case: with the
    // screen there are three sounds, without it two.
    await soon(() => kinds(boris)).toBe(anna.state.screenOn ? 'camera,screen' : 'camera');
    await expectMoving(boris.videos[0]?.stream);
    await expectVoices(anna.state.screenOn ? 3 : 2);
  });
});

describe('the microphone', () => {
  it('that is missing is replaced by the usual one', async () => {
    const reports = { onInputDeviceChanged: vi.fn(), onInputSubstituted: vi.fn() };
    const { manager, errors, state } = await join('a', { selectedInputId: 'left at home', ...reports });
    expect([state.isListenOnly, errors]).toEqual([
      false,
      ['Выбранный микрофон недоступен — включён микрофон по умолчанию.'],
    ]);
    // Falling back at the start counts as a substitution and not as a change of device, so only
    // one of the two reports may come.
    expect(reports.onInputSubstituted).toHaveBeenCalledOnce();
    expect(reports.onInputDeviceChanged).not.toHaveBeenCalled();

    // During a call a missing device is simply refused. The microphone in use goes on, which the
    // single live track shows.
    expect(await manager.setInputDevice('nor that one')).toBe(false);
    expect(errors[1]).toBe('Выбранный микрофон недоступен или отключён.');
    expect(live()).toHaveLength(1);
  });

  it('can come later, and stays when the shared screen goes', async () => {
    const boris = await join('b');
    // Holds for one request only, so Anna joins without a microphone while the later request gets
    // a real one.
    vi.mocked(navigator.mediaDevices.getUserMedia).mockRejectedValueOnce(new DOMException('', 'NotFoundError'));
    const { manager, errors, state } = await join('a', { acquireScreenStream: async () => createScreen() });
    expect(state.isListenOnly).toBe(true);
    manager.setMute(false);
    // Without a microphone, unmuting has no effect but a message, and the state stays muted.
    expect([state.muted, errors.at(-1)]).toEqual([true, 'Нет доступа к микрофону — вы в режиме прослушивания.']);
    await manager.toggleScreenShare();
    await soon(() => kinds(boris)).toBe('screen');
    // Boris's voice and the sound of Anna's screen; she has no voice yet.
    await expectVoices(2);

    expect(await manager.setInputDevice('default')).toBe(true);
    expect(state.muted).toBe(false);
    await expectVoices(3);
    await manager.toggleScreenShare();
    // The screen's sound goes and Anna's new voice stays, although it was added while the screen
    // was shared: 3 − 1 = 2.
    await expectVoices(2);
  });

  it('is cleaned as long as that is wanted, and silent when muted', async () => {
    const pipelines: { raws: MediaStream[]; muted: boolean; level: number; isOver: boolean }[] = [];
    // Stands in for the real cleaning and writes down what is asked of it. Its stream is a
    // separate one, so that cleaned and raw can be told apart.
    const createMicrophonePipeline: CreateMicrophonePipeline = (raw, { audioContext, noiseSuppressionLevel }) => {
      const pipeline = { raws: [raw], muted: false, level: noiseSuppressionLevel, isOver: false };
      pipelines.push(pipeline);
      const { stream } = audioContext.createMediaStreamDestination();
      return {
        stream,
        track: stream.getAudioTracks()[0],
        isWorkletActive: true,
        setMuted: (muted) => Object.assign(pipeline, { muted }),
        setNoiseSuppressionLevel: (level) => Object.assign(pipeline, { level }),
        replaceRawStream: (next) => pipeline.raws.push(next),
        connectTap: () => undefined,
        destroy: () => Object.assign(pipeline, { isOver: true }),
      };
    };
    const { manager } = await join('a', { noiseSuppression: true, createMicrophonePipeline, muted: true });
    const clean = manager.getLocalMicStream();
    expect(clean).not.toBe(manager.getRawMicStream());
    manager.setNoiseSuppressionLevel(30);
    await manager.setInputDevice('default');
    // Another microphone is fed into the same pipeline, which therefore has two raw streams. What
    // the others receive stays the same stream throughout.
    expect(manager.getLocalMicStream()).toBe(clean);
    expect(pipelines).toEqual([
      { raws: [expect.anything(), manager.getRawMicStream()], muted: true, level: 30, isOver: false },
    ]);

    manager.setNoiseSuppression(false);
    expect(manager.getLocalMicStream()).toBe(manager.getRawMicStream());
    // Without a pipeline, muting has to act on the microphone's own tracks. The first is the one
    // replaced above, the second the one in use.
    expect(captured.map(({ enabled }) => enabled)).toEqual([false, false]);
    manager.setMute(false);
    expect(captured[1]?.enabled).toBe(true);
    manager.setNoiseSuppression(true);
    // Switching off ends the first pipeline, and switching on builds a second one. That one must
    // start with the mute state of now, not with that of the join.
    expect(pipelines.map(({ isOver, muted }) => [isOver, muted])).toEqual([
      [true, true],
      [false, false],
    ]);
  });

  it('that is pulled out gives way to another, or to listening', async () => {
    const onInputDeviceChanged = vi.fn();
    const onMicStreamChange = vi.fn();
    const { manager, errors, state } = await join('a', { onInputDeviceChanged, onMicStreamChange });
    // Stopping a track from code fires no `ended`, so the event is sent by hand.
    const pullOut = () => manager.getRawMicStream()?.getAudioTracks()[0]?.dispatchEvent(new Event('ended'));
    const first = manager.getRawMicStream();
    pullOut();
    // Nobody chose a device here: the report comes because the manager moved to the default one by
    // itself.
    await soon(() => onInputDeviceChanged.mock.calls).toEqual([['default']]);
    expect(manager.getRawMicStream()).not.toBe(first);
    expect(onMicStreamChange.mock.calls[0]?.[0]).toBe(first);
    expect(onMicStreamChange.mock.lastCall?.[0]).toBe(manager.getRawMicStream());
    expect(errors).toEqual(['Активный микрофон отключён — переключено на микрофон по умолчанию.']);

    // This time the replacement fails as well, which leaves nothing but listening.
    vi.mocked(navigator.mediaDevices.getUserMedia).mockRejectedValueOnce(new DOMException('', 'NotFoundError'));
    pullOut();
    await soon(() => state.isListenOnly).toBe(true);
    expect([state.muted, live()]).toEqual([true, []]);
    expect(onMicStreamChange).toHaveBeenLastCalledWith(null);
  });
});

it('each person has a volume of their own, which nothing but deafness overrides', async () => {
  const anna = await join('a');
  await join('b');
  await expectVoices(2);
  const player = players().find(({ srcObject }) => srcObject);
  // Describes each player by its volume, or by `muted`, whatever volume it has then. Sorting puts
  // the numbers first, so the order of the players doesn't matter.
  const loudness = () => players().map(({ muted, volume }) => (muted ? 'muted' : volume));
  expect(player).toBeDefined();

  anna.manager.setPeerVolume('user b', 50);
  // 50 percent becomes 0.5 for Boris's voice, while Anna's voice at his end stays at 1.
  expect(loudness().sort()).toEqual([0.5, 1]);
  anna.manager.setPeerVolume('user b', 200);
  // A media element can't go above 1, so for 200 percent there is a third player and one of them
  // is muted.
  expect(loudness().sort()).toEqual([1, 1, 'muted']);
  await Promise.all(heard().map(untilHeard));
  anna.manager.setDeafen(true);
  // Deafness takes the additional player away and mutes the one that is left. The 1 belongs to
  // Boris, who still hears Anna.
  expect(loudness().sort()).toEqual([1, 'muted']);
  anna.manager.setDeafen(false);
  // The 200 percent were remembered through the deafness, so the additional player is back.
  expect(loudness().sort()).toEqual([1, 1, 'muted']);
});

it('is heard after a click, also when the touch before it was refused', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  // Keeps the players from starting by themselves, so that sound can only come from calling
  // `play`.
  vi.spyOn(HTMLMediaElement.prototype, 'autoplay', 'set').mockReturnValue();
  const play = vi.spyOn(HTMLMediaElement.prototype, 'play');
  play.mockRejectedValue(new DOMException('', 'NotAllowedError'));
  await join('a');
  await join('b');
  // One refused attempt for each of the two people.
  await soon(() => warn.mock.calls.filter(([text]) => /Autoplay/.test(text))).toHaveLength(2);
  // `play` is still refused at this touch. The manager must go on waiting for the next gesture
  // instead of giving up after the first.
  window.dispatchEvent(new Event('touchstart'));
  play.mockRestore();
  document.body.click();
  await soon(() => players().map(({ paused }) => paused)).toEqual([false, false]);
});

describe('a recording', () => {
  /** The voice is there, and then enough of it for the recorder to have written it. */
  async function enoughToHear(): Promise<void> {
    // One player is enough: Anna only listens, so Boris has nobody to hear.
    await expectVoices(1);
    const clock = new AudioContext();
    // Half a second of audio time and not of the wall clock, as sound may fall behind on a busy
    // machine.
    await soon(() => clock.currentTime).toBeGreaterThan(0.5);
    await clock.close();
  }

  async function loudnessOf(file: Blob | null | undefined): Promise<number> {
    // Serves only to decode, so a single sample is long enough.
    const context = new OfflineAudioContext(1, 1, 48_000);
    const sound = await context.decodeAudioData((await file?.arrayBuffer()) ?? new ArrayBuffer(0));
    // The highest peak in either direction: −0.3 counts as 0.3, and silence gives 0. A missing
    // file becomes an empty buffer, which can't be decoded and fails the test.
    return Math.max(...sound.getChannelData(0).map(Math.abs));
  }

  it('has the others in it, also those who come later, and survives the end of the call', async () => {
    const onRecordingFinished = vi.fn<(file: Blob) => void>();
    const onRecordingChange = vi.fn();
    // Only listens, so that what is recorded is the other's voice.
    vi.mocked(navigator.mediaDevices.getUserMedia)
      .mockRejectedValueOnce(new DOMException('', 'NotFoundError'))
      .mockResolvedValueOnce(createTone().stream);
    const { manager } = await join('a', { onRecordingFinished, onRecordingChange });
    // The second call is refused while the first recording runs, so it can't start over.
    expect([manager.startRecording(), manager.startRecording()]).toEqual([true, false]);
    // Joins after the recording began, so his voice has to be added to one that is already
    // running.
    await join('b');
    await enoughToHear();
    const [file, same] = await Promise.all([manager.stopRecording(), manager.stopRecording()]);
    // Whoever asks while the recording is being finished gets the same file, not a second one or
    // nothing.
    expect(same).toBe(file);
    expect(await loudnessOf(file)).toBeGreaterThan(0.01);
    expect(await manager.stopRecording()).toBeNull();
    expect(onRecordingChange.mock.calls).toEqual([
      [true, expect.any(Number)],
      [false, null],
    ]);

    manager.startRecording();
    await enoughToHear();
    // Leaves without stopping first. Nobody awaits the file then, so it has to come through
    // `onRecordingFinished`.
    manager.leave();
    // Exactly one report: the first recording was handed over by `stopRecording` and must not be
    // reported here as well.
    await soon(() => onRecordingFinished.mock.calls.length).toBe(1);
    expect(await loudnessOf(onRecordingFinished.mock.calls[0]?.[0])).toBeGreaterThan(0.01);
  });
});
