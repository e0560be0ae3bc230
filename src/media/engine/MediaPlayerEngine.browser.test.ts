/*
 * Drives the player engine with a real media element and generated sound that plays in real time.
 * Tests therefore poll the state or wait for element events instead of fixed delays. Each test
 * gets a fresh engine, and destroying it afterwards empties its queue and gives up the media
 * session. The later tests use the engine as a member of a party, feeding it remote states through
 * syncRemoteState.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { steadyNow } from '../../core/native/clock';
import { sampleVoice } from '../../widgets/testing/sampleVoice';
import { createFakeAccess } from '../links/testing/fakeAccess';
import { synthesizeDemoWavBlob } from './demoAudio';
import { MediaPlayerEngine } from './MediaPlayerEngine';
import { isDownscaled } from './picture';
import type { MediaPlayerState } from './playerState';
import { sampleTrack } from './testing/sampleState';

// Sound plays in real time, also on a busy machine.
const PATIENCE = { timeout: 20_000 };
/**
 * Link lookups are answered with this title, so a track called 'Море' shows that the lookup's
 * answer has reached the queue.
 */
const access = createFakeAccess(() => Response.json({ resolved: true, title: 'Море', artist: 'Канал' }));
const sound = (name: string, seconds: number) => new File([sampleVoice(seconds)], name);
/**
 * Shared by several tests, so its URL must outlive each engine. Clearing a queue revokes only
 * tracks flagged isObjectUrl.
 */
const long = sampleTrack('long', { src: URL.createObjectURL(sampleVoice(60)) });

let engine: MediaPlayerEngine;
beforeEach(() => {
  engine = new MediaPlayerEngine(access);
});
afterEach(() => {
  engine.destroy();
  vi.restoreAllMocks();
});

/**
 * getState can be handed over without its engine because it is an arrow property. Only the named
 * fields are compared.
 */
const reaches = (state: Partial<Record<keyof MediaPlayerState, unknown>>) =>
  expect.poll(engine.getState, PATIENCE).toMatchObject(state);
const passes = (seconds: number) => expect.poll(() => engine.getCurrentTime(), PATIENCE).toBeGreaterThan(seconds);
/**
 * Listens from the moment of the call, so an event that has already fired is missed.
 */
const nextEvent = (name: string) =>
  new Promise((resolve) => engine.getMediaElement().addEventListener(name, resolve, { once: true }));

it('selects added files without starting, then plays them in order at the chosen rate', async () => {
  const heard: string[] = [];
  const element = engine.getMediaElement();
  element.addEventListener('play', () =>
    heard.push(`${engine.getState().currentTrack?.title} ${element.playbackRate}`),
  );
  // The rate is limited to 2, which is what the element reports at each start below. Loading a
  // track resets the element to its default rate, so the setting has to be applied anew for b and
  // c.
  engine.setPlaybackRate(3);
  engine.addFiles([sound('a.wav', 1), sound('b.wav', 1), sound('c.wav', 1)]);
  await reaches({ currentIndex: 0, duration: 1, playing: false });
  engine.togglePlay();
  await reaches({ currentIndex: 2, currentTime: 1, playing: false });
  expect(heard).toEqual(['a 2', 'b 2', 'c 2']);
});

it('repeats one track', async () => {
  engine.cycleRepeat();
  engine.cycleRepeat();
  engine.addFiles([sound('a.wav', 0.5), sound('b.wav', 0.5)]);
  void engine.play();
  await nextEvent('ended');
  await nextEvent('ended');
  expect(engine.getState().currentIndex).toBe(0);
});

it('goes on with the next track when the playing one is removed, and frees the files', async () => {
  engine.addFiles([sound('a.wav', 60), sound('b.wav', 60)]);
  // Taken before the removal, because afterwards the queue no longer holds the first entry and its
  // address.
  const [first, second] = engine.getState().queue;
  await engine.play();
  engine.removeTrack(first?.id ?? '');
  await passes(0.1);
  expect(engine.getState()).toMatchObject({ currentTrack: second, playing: true });
  // Fetching a revoked object URL fails, which is how the test sees that the file has been
  // released.
  await expect(fetch(first?.src ?? '')).rejects.toThrow();
  engine.clearQueue();
  await expect(fetch(second?.src ?? '')).rejects.toThrow();
});

it('says when a file cannot be played', async () => {
  // The file carries no MIME type, so 'video' can only come from the name, here with its extension
  // in capitals. The text inside then makes the element fail.
  engine.addFiles([new File(['text'], 'clip.MOV')]);
  void engine.play();
  await reaches({ playing: false, loading: false, error: expect.stringContaining('Не удалось воспроизвести') });
  expect(engine.getState().currentTrack).toMatchObject({ kind: 'video', artist: 'Локальный файл' });
});

it('plays on while its picture moves, also when the old place is given up late', async () => {
  const places = [0, 1].map(() => document.body.appendChild(document.createElement('div')));
  engine.addFiles([sound('a.wav', 60)]);
  // Starting at 20 makes a lost position visible: if moving the element reset it, 20.5 would not
  // be reached in time.
  engine.seek(20);
  await engine.play();
  const [leaveFirst, leaveSecond] = places.map(engine.mountPersistentMediaSlot);
  // The second container already holds the element, so this late release finds another parent and
  // must leave it there.
  leaveFirst?.();
  expect(engine.getMediaElement().parentElement).toBe(places[1]);
  leaveSecond?.();
  for (const place of places) place.remove();
  await passes(20.5);
  expect(engine.getState().playing).toBe(true);
});

it('lets the equaliser change what the analyser sees, with gains from before the first sound', async () => {
  // Without an analyser the samples stay zero, so polling simply goes on until the graph exists.
  const peak = () => {
    const samples = new Float32Array(256);
    engine.getAnalyser()?.getFloatTimeDomainData(samples);
    return Math.max(...samples);
  };
  engine.setVolume(1);
  // -15 is limited to -12. No audio graph exists yet, so the gain waits in the state until play()
  // builds the graph from it.
  engine.setEqBand(2, -15);
  expect(engine.getState()).toMatchObject({ eqGains: [0, 0, -12, 0, 0], eqPresetId: 'custom' });
  engine.addFiles([new File([synthesizeDemoWavBlob([[910]], 60, 0)], 'tone.wav')]);
  engine.seek(10);
  await engine.play();
  await passes(10.5);
  // The tone peaks at 0.28, and 12 dB less is a quarter of that.
  await expect.poll(peak, PATIENCE).toBeCloseTo(0.07, 2);
  // By now the graph is running, so this checks the other path, where new gains are set on it
  // directly.
  engine.applyEqPreset('flat');
  await expect.poll(peak, PATIENCE).toBeCloseTo(0.28, 2);
});

it('makes demo media, and scales the video down on request', async () => {
  engine.loadDemoTracks();
  await engine.play();
  expect(engine.getMediaElement().duration).toBe(8);
  await engine.loadDemoVideo();
  // The two demo tracks hold indexes 0 and 1, so the appended video is selected at 2.
  await reaches({ currentIndex: 2, videoHeight: 720, effectiveWidth: 1280 });
  expect(engine.getMediaElement().duration).toBe(3);
  // Half of 720 lines halves the width too: 1280 by 720 becomes 640 by 360.
  engine.setVideoQuality('360p');
  expect(engine.getState()).toMatchObject({ effectiveWidth: 640, effectiveHeight: 360 });
  expect(isDownscaled(engine.getState())).toBe(true);
});

it('drops a demo video that is still being recorded when the queue is cleared', async () => {
  // Runs up to its first await before returning, so the recording is already registered when the
  // queue is cleared. The abort is swallowed inside, and the promise resolves.
  const recording = engine.loadDemoVideo();
  engine.clearQueue();
  await recording;
  expect(engine.getState()).toMatchObject({ queue: [], loading: false, error: null });
});

it('titles an embedded link later, and keeps it out of the element', async () => {
  engine.addUrl('vk.com/video-12_34');
  expect(engine.getState()).toMatchObject({ loading: false, currentTrack: { title: 'VK Video (-12_34)' } });
  // Chosen while the title is still being looked up. The late answer must change the title without
  // undoing the quality, seen as hd=3 in the address.
  engine.setVideoQuality('1080p');
  await reaches({ currentTrack: { title: 'Море', embedUrl: 'https://vk.com/video_ext.php?oid=-12&id=34&hd=3' } });
  expect(engine.getMediaElement().src).toBe('');
});

it('has no position to skip in an embedded link, so "previous" still leaves it', () => {
  engine.addFiles([sound('a.wav', 60)]);
  engine.addUrl('youtu.be/abcdefghijk', 'Клип');
  // Seeking ignores embeds, so these 5 seconds leave no trace in the state that could make prev()
  // restart the clip.
  engine.skip(5);
  engine.prev();
  expect(engine.getState().currentTrack?.title).toBe('a');
});

it('turns an embed into a stream, and keeps the position when its quality changes', async () => {
  const low = { id: '360p', label: '360p', height: 360, src: URL.createObjectURL(sampleVoice(60)) };
  engine.addUrl('youtu.be/abcdefghijk', 'Своё имя');
  const id = engine.getState().currentTrack?.id ?? '';
  // The title given with the link wins over the one that comes with the stream.
  engine.switchTrackToNativeStream(id, { src: long.src, title: 'Чужое имя', qualities: [low] });
  await passes(0);
  engine.seek(30);
  // This quality has its own address, so the element loads anew and has to return to 30 s and go
  // on playing.
  engine.setVideoQuality('360p');
  await passes(30.1);
  expect(engine.getMediaElement().src).toBe(low.src);
  expect(engine.getState()).toMatchObject({ playing: true, currentTrack: { title: 'Своё имя', embedUrl: undefined } });
});

it('joins a party at the position of now, and follows its pause and seek', async () => {
  // The party stood at 10 s ten seconds ago and runs at 1.5, so by now it is at 10 + 10 × 1.5 = 25
  // s.
  const updatedAtMs = steadyNow() - 10_000;
  engine.syncRemoteState([long], 0, { playing: true, targetTime: 0, baseTime: 10, updatedAtMs, playbackRate: 1.5 });
  await reaches({ playing: true });
  expect(engine.getCurrentTime()).toBeGreaterThanOrEqual(25);
  engine.syncRemoteState([long], 0, { playing: false, targetTime: 5 });
  await reaches({ playing: false, currentTime: 5, playbackRate: 1 });
  expect(engine.getMediaElement()).toMatchObject({ paused: true, playbackRate: 1 });
});

it('makes up for a small distance to its party without a jump, and without showing another speed', async () => {
  const element = engine.getMediaElement();
  const party = { playing: true, targetTime: 0, baseTime: 10, updatedAtMs: steadyNow() };
  // Positive while the element is behind the party. It reads the party object anew each time, so
  // the change to baseTime below counts at once.
  const getDistance = () => party.baseTime + (steadyNow() - party.updatedAtMs) / 1000 - element.currentTime;
  engine.syncRemoteState([long], 0, party);
  await passes(10.3);
  // On a busy machine it arrives late, and jumps on.
  await expect.poll(() => Math.abs(getDistance()), PATIENCE).toBeLessThan(0.1);
  // Watched only from here on, because joining the party is itself allowed to seek.
  const jump = vi.fn();
  element.addEventListener('seeking', jump);
  party.baseTime += 0.4;
  engine.syncRemoteState([long], 0, party);
  await expect.poll(() => element.playbackRate, PATIENCE).toBeGreaterThan(1);
  expect(engine.getState().playbackRate).toBe(1);
  await expect.poll(getDistance, PATIENCE).toBeLessThan(0.25);
  expect(jump).not.toHaveBeenCalled();
});

it("keeps its place in a party when the device's clock is set anew", async () => {
  engine.syncRemoteState([long], 0, { playing: true, targetTime: 10 });
  await passes(10.1);
  const hourLater = Date.now() + 3_600_000;
  // Only the wall clock is moved. If the position were reckoned from it, the party would seem an
  // hour further on and the player would go to the end of the 60 s track.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(hourLater);
  engine.checkRemotePosition();
  clock.mockRestore();
  expect(engine.getCurrentTime()).toBeLessThan(30);
});

it('holds a pause that comes while the track of a party loads', async () => {
  engine.syncRemoteState([long], 0, { playing: true, targetTime: 5 });
  // Pausing drops the remote playback, so the catch-up on 'canplay' finds nothing to follow and
  // does not start the element.
  engine.pause();
  await nextEvent('canplay');
  expect(engine.getMediaElement().paused).toBe(true);
});

// The track lasts 60 s: 59.5 plays out its last half second, and 90 lies beyond the end. Both must
// report the end, and the repeat mode and the second track must not make the engine act by itself.
it.each([59.5, 90])('only reports the end to a party that stands at %d s', async (targetTime) => {
  const onEnded = vi.fn();
  const sync = (time: number) =>
    engine.syncRemoteState([long, sampleTrack('b')], 0, { playing: true, targetTime: time, repeat: 'one' });
  engine.setExternalSyncMode(true, { onEnded });
  sync(targetTime);
  await expect.poll(() => onEnded.mock.calls.length, PATIENCE).toBe(1);
  sync(60);
  expect(engine.getMediaElement()).toMatchObject({ paused: true, currentTime: 60 });
  sync(0);
  // The browser may stop the element for its end when it has been sent back already. The party looks after it.
  const lookAfter = () => {
    engine.checkRemotePosition();
    return engine.getState();
  };
  await expect.poll(lookAfter, PATIENCE).toMatchObject({ playing: true, currentIndex: 0 });
  expect(engine.getCurrentTime()).toBeLessThan(30);
});

it('gives the media keys to a party, and back when it closes', () => {
  const keys = new Map<string, MediaSessionActionHandler | null>();
  // The browser offers no way to read these handlers back, so the map records them. pressNext
  // looks its handler up at each press and so reaches whichever player holds the keys then.
  vi.spyOn(navigator.mediaSession, 'setActionHandler').mockImplementation((key, action) => void keys.set(key, action));
  const pressNext = () => keys.get('nexttrack')?.({ action: 'nexttrack' });
  engine.addFiles([sound('a.wav', 60), sound('b.wav', 60)]);

  const party = new MediaPlayerEngine(access);
  const transport = vi.fn();
  party.setExternalSyncMode(true);
  party.setExternalTransportHandler(transport);
  party.syncRemoteState([long], 0, { playing: false, targetTime: 0 });
  pressNext();
  expect(navigator.mediaSession.metadata).toMatchObject({ title: 'long', artist: 'Плеер QEL' });

  // Destroying the party's player empties its queue, which releases the session to the engine that
  // held it before. The second press therefore moves that engine from a to b and never reaches the
  // transport.
  party.destroy();
  pressNext();
  expect(transport.mock.calls).toEqual([['next']]);
  expect(navigator.mediaSession.metadata?.title).toBe('b');
  engine.clearQueue();
  expect([navigator.mediaSession.metadata, keys.get('nexttrack')]).toEqual([null, null]);
});
