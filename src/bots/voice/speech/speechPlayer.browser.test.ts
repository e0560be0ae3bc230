/*
 * Plays speeches through real audio elements, while the server's answers and the platform's speech
 * synthesiser are fakes. createScene() gives a player whose requests are recorded and answered by
 * a function that the test can choose; its play() hands over one speech and collects the reported
 * ids in ended. The first group covers downloaded clips, including those that fail and are spoken
 * instead. The second covers synthesised speeches, where fake timers drive the echo guard and the
 * end of the speech.
 */
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import type { VoiceBotSpeech } from '../../../../protocol/bots/voiceBot';
import { createMemoryStorage } from '../../../core/native/testing/memoryStorage';
import { createServerAccess } from '../../../core/server/serverAccess';
import { encodePcm16ToWavBlob } from '../../../core/tools/wav';
import { type FakeSpeech, installFakeSpeech } from '../testing/fakeSpeech';
import { type SpeechPlayerOptions, VoiceBotAudioPlayer } from './speechPlayer';

/**
 * A quarter of full scale leaves headroom: doubled by the amplifier it reaches 0.5 and isn't
 * clipped, so the measured ratio stays true.
 */
const TONE_PEAK = 0.25;
const usual: SpeechPlayerOptions = { deafened: false, volume: 1, sinkId: 'default' };
const soon = expect.poll;

function tone(seconds: number): Response {
  // One period is about 38 samples (2π × 6), so even a short stretch of the sound contains several
  // full peaks for the meter to find. A length of 0.1 gives 1600 samples.
  const samples = Int16Array.from({ length: 16_000 * seconds }, (_, i) => 32_767 * TONE_PEAK * Math.sin(i / 6));
  return new Response(encodePcm16ToWavBlob([samples]));
}

/**
 * Never answers, and rejects only when the request is aborted, as a real fetch does. The test
 * therefore ends up waiting on the player's own abort or time limit.
 */
const stalled = (request: Request) =>
  new Promise<Response>((_, reject) => request.signal.addEventListener('abort', () => reject(request.signal.reason)));

function createScene(answer: (request: Request) => Response | Promise<Response> = () => tone(0.1)) {
  const requests: Request[] = [];
  const server = createServerAccess({
    storage: createMemoryStorage(),
    homeUrl: 'https://qel.example',
    fetch: async (url, init) => {
      const request = new Request(url, init);
      requests.push(request);
      return answer(request);
    },
  });
  // With a token set, the recorded requests show which addresses receive it.
  server.setAuthToken('secret');
  const player = new VoiceBotAudioPlayer(server);
  onTestFinished(() => player.destroy());
  const ended: string[] = [];
  const speech: VoiceBotSpeech = {
    roomId: 'kitchen',
    speechId: 'one',
    audioUrl: '/api/voice-bot/kitchen/speech/one',
    fallbackClientTts: false,
    text: 'Привет',
    voiceGender: 'male',
  };
  // Returns the player's promise, so a test can wait for the start of the sound, or leave it
  // pending to look at the player during the download.
  const play = (change?: Partial<VoiceBotSpeech>) => player.play({ ...speech, ...change }, (id) => ended.push(id));
  return { player, play, ended, requests };
}

/** The elements that were started, in that order. */
function watchElements(): HTMLMediaElement[] {
  // The spy still calls the real play(). It must be set before the first speech, since it records
  // only later calls.
  return vi.spyOn(HTMLMediaElement.prototype, 'play').mock.contexts as HTMLMediaElement[];
}

let platform: FakeSpeech;
beforeEach(() => {
  platform = installFakeSpeech();
  // Registered first, so it runs last: players are destroyed while the fakes are still there.
  onTestFinished(platform.uninstall);
});
// The spies sit on prototypes and globals shared by all tests here. Left in place, they would also
// count the calls of the next test.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

describe('a clip', () => {
  it('is played, reported once and released', async () => {
    const revoke = vi.spyOn(URL, 'revokeObjectURL');
    const { player, play, ended } = createScene();
    // Not awaited: the echo guard has to be on from the very start, before the download has
    // brought any sound.
    void play();
    expect(player.isEchoGuarded()).toBe(true);
    await soon(() => ended).toEqual(['one']);
    expect([player.isPlaying, platform.spoken, revoke.mock.calls.length]).toEqual([false, [], 1]);
  });

  // The token goes only to the home server, whether the address is relative or absolute. The
  // fourth address merely begins with the same characters as the home address, and the fifth
  // differs only in its port, so comparing prefixes or host names alone would not be enough.
  it.each([
    ['/api/voice-bot/kitchen/speech/one', 'Bearer secret'],
    ['https://qel.example/api/voice-bot/kitchen/speech/one', 'Bearer secret'],
    ['https://other.example/api/clip', null],
    ['https://qel.example.other.example/api/clip', null],
    ['https://qel.example:8443/api/clip', null],
  ])('at %s is fetched with %s', async (audioUrl, authorization) => {
    const { play, requests } = createScene();
    await play({ audioUrl });
    expect(requests.map(({ headers }) => headers.get('Authorization'))).toEqual([authorization]);
  });

  // Each answer fails at a different point: the status, the size check in fetchClip(), the
  // decoding in the element, the request itself, and the size limit. The endless body grows by 1
  // MiB per chunk, so it passes the 32 MiB limit with the 33rd.
  it.each<[string, () => Response | Promise<Response>]>([
    ['missing', () => new Response('{}', { status: 404 })],
    ['empty', () => new Response('')],
    ['no sound', () => new Response('<html>')],
    ['unreachable', () => Promise.reject(new TypeError('Failed to fetch'))],
    ['endless', () => new Response(new ReadableStream({ pull: (stream) => stream.enqueue(new Uint8Array(1 << 20)) }))],
  ])('that is %s is spoken instead, once', async (_, answer) => {
    const { play, ended } = createScene(answer);
    await play();
    // A file without sound can fail twice, by the element's error event and by the rejected
    // play(), yet the text may be spoken only once. Nothing is reported until that replacement has
    // finished.
    expect([platform.spoken.map(({ text }) => text), ended]).toEqual([['Привет'], []]);
    platform.finishSpeaking();
    expect(ended).toEqual(['one']);
  });

  it('that never arrives is spoken too', async () => {
    vi.useFakeTimers();
    void createScene(stalled).play();
    // This is the time limit of fetchClip(). The async variant also lets the promise steps between
    // abort and fallback run.
    await vi.advanceTimersByTimeAsync(15_000);
    expect(platform.spoken).toHaveLength(1);
  });

  it('gives way to the next speech, while it loads and while it sounds', async () => {
    const elements = watchElements();
    const { play, ended, requests } = createScene((request) => {
      if (request.url.endsWith('stalled')) return stalled(request);
      return tone(request.url.endsWith('long') ? 30 : 0.1);
    });
    // Left pending on purpose, since this download ends only when the next speech aborts it.
    void play({ speechId: 'loading', audioUrl: '/api/stalled' });
    await play({ speechId: 'sounding', audioUrl: '/api/long' });
    await play({ speechId: 'last' });
    // The first speech never reached an element, so elements[0] belongs to the 30-second tone that
    // was cut off.
    expect([requests[0]?.signal.aborted, elements[0]?.paused]).toEqual([true, true]);
    await soon(() => ended).toEqual(['last']);
    // An aborted download must not count as a broken clip, or the replaced speech would be spoken
    // over the new one.
    expect(platform.spoken).toEqual([]);
  });

  it('that the system pauses has ended', async () => {
    const elements = watchElements();
    const { play, ended } = createScene(() => tone(30));
    await play();
    // The tone lasts 30 seconds, so a report within the polling time can only come from the pause.
    elements[0]?.pause();
    await soon(() => ended).toEqual(['one']);
  });

  it('follows volume and deafening while it sounds, also above 100 %', async () => {
    const elements = watchElements();
    const { player, play } = createScene(() => tone(30));
    player.setOptions({ ...usual, volume: 0.4 });
    await play();
    expect(elements[0]?.volume).toBe(0.4);
    player.setOptions({ ...usual, deafened: true });
    expect(elements[0]?.muted).toBe(true);

    // Going above 1.01 reroutes the sounding clip through an amplified stream. The clip's own
    // element was never added to the document, so the query below finds the element that plays the
    // stream.
    player.setOptions({ ...usual, volume: 3 });
    const loudspeaker = [...document.querySelectorAll('audio')].find(({ muted }) => !muted);
    const context = new AudioContext();
    onTestFinished(() => context.close());
    const meter = new AnalyserNode(context);
    context.createMediaStreamSource(loudspeaker?.srcObject as MediaStream).connect(meter);
    const samples = new Float32Array(meter.fftSize);
    await soon(() => {
      meter.getFloatTimeDomainData(samples);
      // Volume 3 is asked for, but the expected gain is 2: a peak of 0.25 must come out as about
      // 0.5. Polling gives the stream time to fill the meter.
      return Math.max(...samples) / TONE_PEAK;
    }).toBeCloseTo(2, 1);

    player.setOptions({ ...usual, volume: 2, deafened: true });
    expect(loudspeaker?.muted).toBe(true);
    player.stop();
    expect(document.querySelectorAll('audio')).toHaveLength(0);
  });

  // At 1.5 the request goes through the amplified stream's output instead of the clip's element;
  // the spy on the prototype sees both. A refused device only causes a warning, and the clip still
  // plays to its end without being spoken.
  it.each([
    { volume: 1, sinkId: 'headset', devices: ['headset'] },
    { volume: 1.5, sinkId: 'headset', devices: ['headset'] },
    { volume: 1, sinkId: 'earpiece', devices: [] },
  ])('at volume $volume asks for the output $sinkId, and plays even if that fails', async ({ devices, ...options }) => {
    vi.spyOn(console, 'warn').mockReturnValue();
    const setSinkId = vi.spyOn(HTMLMediaElement.prototype, 'setSinkId');
    const { player, play, ended } = createScene();
    player.setOptions({ ...usual, ...options });
    await play();
    await soon(() => ended).toEqual(['one']);
    expect([setSinkId.mock.calls.flat().filter(Boolean), platform.spoken]).toEqual([devices, []]);
  });

  it('asks for an output only when it changes, also back to the default one', async () => {
    const setSinkId = vi.spyOn(HTMLMediaElement.prototype, 'setSinkId').mockResolvedValue();
    const { player, play } = createScene();
    await play();
    // The calls aren't awaited. The clip notes the device before it waits for the switch, so the
    // repeated headset is dropped even while the first request is open. The initial play() asks
    // for nothing, because a new element already uses the default output.
    for (const sinkId of ['headset', 'headset', 'default']) player.setOptions({ ...usual, sinkId });
    expect(setSinkId.mock.calls.flat()).toEqual(['headset', '']);
  });
});

describe('a synthesised speech', () => {
  const synthesised = { fallbackClientTts: true };
  beforeEach(() => void vi.useFakeTimers());

  it('has a Russian voice, and guards against its echo until 750 ms after its end', () => {
    const { player, play, ended, requests } = createScene();
    // An utterance's volume can't exceed 1, so 1.5 is expected to arrive as 1.
    player.setOptions({ ...usual, volume: 1.5 });
    void play(synthesised);
    expect(platform.spoken).toMatchObject([{ lang: 'ru-RU', volume: 1, voice: { name: 'Pavel' } }]);
    platform.finishSpeaking();
    // The speech has already ended by itself, so even an immediate stop must leave the remaining
    // 750 ms of the guard.
    player.stop(true);
    vi.advanceTimersByTime(749);
    expect(player.isEchoGuarded()).toBe(true);
    vi.advanceTimersByTime(1);
    expect(player.isEchoGuarded()).toBe(false);
    vi.runAllTimers();
    expect([ended, requests]).toEqual([['one'], []]);
  });

  // The thousand letters must still be guarded after 120 seconds. By 240 seconds the player has to
  // give up, silence the platform and report the end, although no end event ever came.
  it('stays guarded for as long as a long answer sounds, but not for ever', () => {
    const { player, play, ended } = createScene();
    void play({ ...synthesised, text: 'а'.repeat(1000) });
    vi.advanceTimersByTime(120_000);
    expect([player.isEchoGuarded(), ended]).toEqual([true, []]);
    vi.advanceTimersByTime(120_000);
    expect([player.isEchoGuarded(), platform.isSpeaking, ended]).toEqual([false, false, ['one']]);
  });

  it('ends by the clock where the platform never reports the end', () => {
    const { play, ended } = createScene();
    void play(synthesised);
    // Only the flag drops here; no end event is sent, so the player has to notice the silence by
    // itself.
    platform.isSpeaking = false;
    vi.advanceTimersByTime(4000);
    expect(ended).toEqual(['one']);
  });

  it.each([false, true])('is stopped without a report (immediately: %s)', (immediate) => {
    const { player, play, ended } = createScene();
    void play(synthesised);
    player.stop(immediate);
    // A plain stop keeps the guard for the echo that is still in the room, while an immediate one
    // lifts it at once.
    expect([platform.isSpeaking, player.isEchoGuarded()]).toEqual([false, !immediate]);
    vi.runAllTimers();
    expect(ended).toEqual([]);
  });

  // The report would reach the server as the end of playback, though only this device has gone
  // silent. The second speech never gets to the synthesiser, hence one spoken text.
  it('is stopped by deafening without ending it for the others, and the next one is ignored', () => {
    const { player, play, ended } = createScene();
    void play(synthesised);
    player.setOptions({ ...usual, deafened: true });
    void play({ ...synthesised, speechId: 'two' });
    vi.runAllTimers();
    expect([platform.isSpeaking, platform.spoken.length, ended]).toEqual([false, 1, []]);
  });

  it('ends at once without a text or a synthesiser', () => {
    const { play, ended } = createScene();
    void play({ audioUrl: '', text: '' });
    Object.assign(window, { speechSynthesis: undefined });
    void play({ ...synthesised, speechId: 'two' });
    // No timer was advanced: with nothing to play, the report comes synchronously, so the speech
    // doesn't stay open.
    expect(ended).toEqual(['one', 'two']);
  });
});
