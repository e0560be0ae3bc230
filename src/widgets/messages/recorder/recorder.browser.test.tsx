/*
 * Drives the recorder dialog in a browser, from the click on a button to the blob that `onSend`
 * receives. Tracks handed out by `getUserMedia` are collected in `opened`, so a test can ask which
 * devices are still on. Sent files are played and decoded again, since their size and type alone
 * don't show that they work. The tests share the page, its storage and the registered call
 * provider, so each has to put back what it replaces.
 */
import '../../look/scale.css';
import '../../look/ground.css';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { type Locator, page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { isRunning } from '../../../core/runningWork';
import { CircleRecorderModal } from './CircleRecorderModal';
import { registerCallAudioProvider } from './callAudioProvider';
import type { NoteMode } from './recordedNote';
import { SquareVideo } from './squareVideo';
import withoutKeyFramesUrl from './testing/note-without-key-frames.webm?url';

// Sound and pictures take their time on a busy machine.
const PATIENCE = { timeout: 30_000 };
/**
 * Waits by asking again until the element fits or the patience runs out. `soon` does the same for
 * checks that aren't about one element.
 */
const see = (place: Locator) => expect.element(place, PATIENCE);
const soon = (check: () => void) => vi.waitFor(check, PATIENCE);

/** A busy machine is late with the first picture and after the last one, in seconds. A lost part would be longer. */
const TARDINESS = 1;

const button = (name: string) => page.getByRole('button', { name });

/** Every device the page has opened: none may stay on. */
const opened: MediaStreamTrack[] = [];
const { getUserMedia } = navigator.mediaDevices;
// Replaced once for the whole file. The original needs `mediaDevices` as its `this`, hence the
// `call`. A test that spies on `getUserMedia` covers this wrapper, and restoring the spy brings it
// back.
navigator.mediaDevices.getUserMedia = async (constraints) => {
  const stream = await getUserMedia.call(navigator.mediaDevices, constraints);
  opened.push(...stream.getTracks());
  return stream;
};
/**
 * A track stays `live` until it is stopped or its source ends, so an empty list means that
 * microphone and camera are off.
 */
const lampsOn = () => opened.filter(({ readyState }) => readyState === 'live').map(({ kind }) => kind);

afterEach(() => {
  // Emptied in place, because the wrapper above goes on pushing into this same array.
  opened.length = 0;
  // The noise suppression choice is stored here, and one test switches it off. The next one must
  // start from the default.
  localStorage.clear();
});

async function openRecorder(mode: NoteMode) {
  const onSend = vi.fn<(recording: Blob, duration: number, mode: NoteMode) => void>();
  const onClose = vi.fn();
  const screen = await render(<CircleRecorderModal mode={mode} onSend={onSend} onClose={onClose} />);
  // The click waits until the button can be used, which is after the devices have opened.
  // Recording may begin a moment after this returns.
  await button('Начать запись').click();
  return { onSend, onClose, screen };
}

/** Plays the file to its end: only there it tells how long it is. */
async function playThrough(file: Blob) {
  const video = document.createElement('video');
  video.muted = true;
  // Loading a source sets the playback rate back to the default one, so the default is what has to
  // be raised.
  video.defaultPlaybackRate = 8;
  video.src = URL.createObjectURL(file);
  await video.play();
  await new Promise((resolve) => {
    video.onended = resolve;
  });
  URL.revokeObjectURL(video.src);
  // `decodeAudioData` decodes the whole file whatever the length of the context, so a single frame
  // is enough here. A peak below 0.01 counts as silence.
  const sound = await new OfflineAudioContext(1, 1, 8000).decodeAudioData(await file.arrayBuffer());
  const loudest = sound.getChannelData(0).reduce((peak, sample) => Math.max(peak, Math.abs(sample)), 0);
  return { seconds: video.duration, width: video.videoWidth, height: video.videoHeight, isSilent: loudest < 0.01 };
}

/** A busy machine may skip a second. */
const recordFor = (seconds: number) =>
  soon(() => {
    // "0:07 / 1:00" gives "07" and so 7. While no time is shown the result is NaN, the comparison
    // fails and `soon` tries again.
    const [, elapsed] = /0:(\d\d) \/ 1:00/.exec(document.body.textContent) ?? [];
    expect(Number(elapsed)).toBeGreaterThanOrEqual(seconds);
  });

test('by keyboard, the focus says when the recording begins and ends', async () => {
  await render(<CircleRecorderModal mode="voice" onSend={() => undefined} onClose={() => undefined} />);
  const press = async (name: string) => {
    // A disabled button takes no focus, and Enter would go elsewhere.
    await see(button(name)).toBeEnabled();
    (button(name).element() as HTMLElement).focus();
    await userEvent.keyboard('{Enter}');
  };
  await press('Начать запись');
  await see(page.getByRole('group', { name: 'Идёт запись голоса' })).toHaveFocus();
  await press('Стоп');
  await see(page.getByRole('group', { name: 'Прослушать перед отправкой' })).toHaveFocus();
});

test('a voice note is recorded, listened to and sent', async () => {
  const { onSend } = await openRecorder('voice');
  await see(page.getByRole('dialog', { name: 'Идёт запись голоса' })).toBeVisible();
  await recordFor(1);
  await button('Стоп').click();

  await see(page.getByText(/^Длительность: 0:\d\d • Opus 96 кбит\/с$/)).toBeVisible();
  // The recorder lets go of its devices before it delivers the note, so nothing may be on once the
  // preview is visible.
  expect(lampsOn()).toEqual([]);
  expect(isRunning('unsent')).toBe(true);
  await button('Воспроизвести').click();
  // `played` gets its first range once playback has really moved, which a changed button alone
  // wouldn't prove.
  await soon(() => expect(document.querySelector('audio')?.played.length).toBe(1));

  await button('Отправить').click();
  // The defaults turn a missing call into undefined values, so the line below fails with a clear
  // message.
  const [[recording, duration, mode] = []] = onSend.mock.calls;
  if (!recording || !duration) throw new Error('Nothing was sent');
  expect([recording.type, mode]).toEqual(['audio/webm;codecs=opus', 'voice']);
  // The duration is sent unrounded. At least a second was recorded, so the lower limit of 1 in
  // `finishNote` doesn't come into play.
  expect(duration % 1).not.toBe(0);
  const { seconds, isSilent } = await playThrough(recording);
  expect(Math.abs(seconds - duration)).toBeLessThan(TARDINESS);
  expect(isSilent).toBe(false);
});

test('a recording whose audio has no key frames is sent in a form that plays and seeks', async () => {
  const recorded = await (await fetch(withoutKeyFramesUrl)).blob();
  // The first chunk is the whole prepared file and later ones are empty, so the joined recording
  // is exactly that file.
  const chunks = vi.spyOn(BlobEvent.prototype, 'data', 'get').mockReturnValue(new Blob()).mockReturnValueOnce(recorded);
  const { onSend } = await openRecorder('voice');
  await recordFor(1);
  await button('Отправить').click();
  const [recording] = await vi.waitUntil(() => onSend.mock.lastCall, PATIENCE);
  chunks.mockRestore();
  // Key frames are marked by changing bytes in place, so the size must stay the same. The type
  // comes from the running recorder, not from the fetched file.
  expect([recording.size, recording.type]).toEqual([recorded.size, 'audio/webm;codecs=opus']);

  const audio = new Audio(URL.createObjectURL(recording));
  await soon(() => expect(audio.readyState).toBeGreaterThan(0));
  audio.currentTime = 1;
  // A rejected `play` is ignored because the outcome is read from `ended` and `error` below.
  audio.play().catch(() => undefined);
  await soon(() => expect(audio.ended || audio.error).toBeTruthy());
  expect(audio.error?.message).toBeUndefined();
  expect(audio.currentTime).toBeGreaterThan(2);
});

test('the camera changes in the middle of a round note, and it stays one film', async () => {
  const { onSend } = await openRecorder('video_note');
  await recordFor(2);
  await button('Переключить на основную камеру').click();
  await see(page.getByText('Основная')).toBeVisible();
  await see(button('Переключить на фронтальную камеру')).toBeEnabled();
  // Waits until the note as a whole has reached four seconds, not for four more.
  await recordFor(4);
  await button('Отправить').click();

  await soon(() => expect(onSend).toHaveBeenCalledOnce());
  expect(lampsOn()).toEqual([]);
  // Two different ids prove that another camera was opened, and not the same one twice.
  const cameras = opened.filter(({ kind }) => kind === 'video').map((track) => track.getSettings().deviceId);
  expect(new Set(cameras).size).toBe(2);
  const [[recording, duration] = []] = onSend.mock.calls;
  if (!recording || !duration) throw new Error('Nothing was sent');
  const film = await playThrough(recording);
  expect(film).toMatchObject({ width: 480, height: 480, isSilent: false });
  // The second camera may be late as well. Each of the two parts has two seconds.
  expect(Math.abs(film.seconds - duration)).toBeLessThan(1.5 * TARDINESS);
});

test('the front camera is filmed as a mirrored square, and its last picture stays when it goes', async () => {
  // Wider than high: red, white, blue, and black at both sides.
  const scene = document.createElement('canvas');
  scene.width = 400;
  scene.height = 200;
  const paint = scene.getContext('2d');
  const colours = { red: 100, white: 150, blue: 250 };
  // Each colour is painted up to x = 300 and the next covers its right part: red keeps 100 to 150,
  // white 150 to 250, blue 250 to 300.
  for (const [colour, left] of Object.entries(colours)) {
    if (paint) paint.fillStyle = colour;
    paint?.fillRect(left, 0, 300 - left, 200);
  }
  const film = new SquareVideo();
  document.body.append(film.video);
  film.show(scene.captureStream(30), true);

  const look = () => {
    const pixels = film.canvas.getContext('2d');
    // Reads one pixel at half height and drops its alpha.
    const at = (x: number) => [...(pixels?.getImageData(x, 240, 1, 1).data ?? [])].slice(0, 3);
    // Each channel becomes 0 or 1, so small colour shifts in the video don't matter. The middle
    // 200 pixels fill the 480 wide square; mirrored, x = 20 is blue (001), 240 white (111) and 460
    // red (100).
    return [at(20), at(240), at(460)].map((rgb) => rgb.map((value) => (value > 127 ? 1 : 0)).join('')).join(' ');
  };
  await soon(() => expect(look()).toBe('001 111 100'));
  film.freeze();
  // The spy still draws. Three more calls show that the drawing loop went on after `freeze`, so
  // the unchanged picture isn't just a loop that stood still.
  const draw = vi.spyOn(CanvasRenderingContext2D.prototype, 'drawImage');
  await soon(() => expect(draw.mock.calls.length).toBeGreaterThan(2));
  draw.mockRestore();
  expect(look()).toBe('001 111 100');
  film.stop();
  film.video.remove();
});

test('"Заново" opens the devices again, and closing drops the recording', async () => {
  const { onSend, onClose, screen } = await openRecorder('video_note');
  await recordFor(1);
  await button('Стоп').click();
  await see(button('Воспроизвести предпросмотр')).toBeVisible();
  await button('Заново').click();
  await button('Начать запись').click();
  // One of each kind: the devices of the first recording are off and the new ones are on. Sorted,
  // because the order of the tracks doesn't matter.
  expect(lampsOn().toSorted()).toEqual(['audio', 'video']);
  await userEvent.keyboard('{Escape}');
  expect(onClose).toHaveBeenCalledOnce();
  // `onClose` is a mock here, so the dialog stays until the test removes it as its owner would.
  await screen.unmount();
  expect(lampsOn()).toEqual([]);
  expect(onSend).not.toHaveBeenCalled();
});

test('a double tap on "Стоп" neither sends the recording nor throws it away', async () => {
  const { onSend } = await openRecorder('voice');
  await recordFor(1);
  const stop = button('Стоп').element() as HTMLElement;
  const foot = stop.parentElement as HTMLElement;
  // At once on whatever comes into its place.
  const secondTap = new MutationObserver(() => {
    // Other changes in the footer may come first. The second tap counts from the moment "Стоп"
    // itself is gone.
    if (stop.isConnected) return;
    secondTap.disconnect();
    for (const next of foot.querySelectorAll('button')) next.click();
  });
  // Has to watch before the click, or the exchange of the buttons could be missed.
  secondTap.observe(foot, { childList: true });
  stop.click();
  await see(page.getByRole('dialog', { name: 'Прослушать перед отправкой' })).toBeVisible();
  expect(onSend).not.toHaveBeenCalled();
  // The same button works once the preview has settled, so the early tap was ignored without
  // blocking the sending.
  await button('Отправить').click();
  expect(onSend).toHaveBeenCalledOnce();
});

test('where there is only one camera, it says so and stays with it', async () => {
  // An empty list leaves no other camera to be found.
  const noOthers = vi.spyOn(navigator.mediaDevices, 'enumerateDevices').mockResolvedValue([]);
  await openRecorder('video_note');
  await button('Переключить на основную камеру').click();
  await see(page.getByRole('status')).toHaveTextContent('На устройстве доступна только одна камера');
  // The button still offers the rear camera, so the recorder goes on counting the front one as
  // current.
  await see(button('Переключить на основную камеру')).toBeEnabled();
  await see(button('Стоп')).toBeEnabled();
  expect(lampsOn().toSorted()).toEqual(['audio', 'video']);
  noOthers.mockRestore();
});

test('without a microphone it says so, and tries again once the person has allowed it', async () => {
  const refuse = vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockRejectedValue(new Error('NotAllowedError'));
  await render(<CircleRecorderModal mode="voice" onSend={() => undefined} onClose={() => undefined} />);
  await see(page.getByRole('alert')).toHaveTextContent(
    'Не удалось получить доступ к микрофону. Проверьте разрешения браузера.',
  );
  await see(page.getByRole('heading')).toHaveTextContent('Запись не началась');
  await see(button('Начать запись')).not.toBeInTheDocument();
  await button('Повторить').click();
  await soon(() => expect(refuse).toHaveBeenCalledTimes(4)); // each time with simpler wishes too
  await see(page.getByRole('alert')).toBeVisible();
  refuse.mockRestore();
  await button('Повторить').click();
  await button('Начать запись').click();
  await see(button('Стоп')).toBeEnabled();
});

test('a pipeline that is still being fetched holds nobody up, and is destroyed when it comes', async () => {
  const pipeline = { ready: Promise.resolve(), setNoiseSuppression: vi.fn(), destroy: vi.fn() };
  // The promise runs its function at once, so `arrive` is already the real one when it is called
  // below.
  let arrive = () => {};
  const fetched = new Promise<typeof pipeline>((resolve) => {
    arrive = () => resolve(pipeline);
  });
  onTestFinished(registerCallAudioProvider({ muteCalls: () => () => undefined, createMicPipeline: () => fetched }));
  await openRecorder('voice');
  await see(button('Стоп')).toBeEnabled();
  arrive();
  await soon(() => expect(pipeline.destroy).toHaveBeenCalledOnce());
  // Destroying the late pipeline must not stop the microphone, which is being recorded directly by
  // then.
  expect(lampsOn()).toEqual(['audio']);
});

test('calls lend their noise suppression and fall silent meanwhile', async () => {
  const setNoiseSuppression = vi.fn();
  const unmute = vi.fn();
  const muteCalls = vi.fn(() => unmute);
  const createMicPipeline = vi.fn((raw: MediaStream) => ({
    track: raw.getAudioTracks()[0],
    ready: new Promise(() => {}), // never works, and is not waited for long
    setNoiseSuppression,
    destroy: () => undefined,
  }));
  // The provider lives in a module variable, so it is taken back at the end or later tests would
  // record through it.
  const forget = registerCallAudioProvider({ muteCalls, createMicPipeline });
  const { screen } = await openRecorder('voice');
  const noise = page.getByRole('switch', { name: 'Шумодав RNNoise (48 кГц)' });
  await noise.click();
  await see(noise).toHaveTextContent('ВЫКЛ');
  expect(setNoiseSuppression).toHaveBeenCalledWith(false);
  expect(localStorage.getItem('qel_voice_note_ns')).toBe('0');
  // Changing the noise suppression must not give calls their sound back; that waits until the
  // recorder goes away.
  expect(unmute).not.toHaveBeenCalled();
  await screen.unmount();
  expect(unmute).toHaveBeenCalledOnce();
  expect(lampsOn()).toEqual([]);
  forget();
});

test.each([
  ['voice', 'a small phone', 320, 568],
  ['voice', 'a phone on its side', 568, 320],
  ['video_note', 'a small phone', 320, 568],
  ['video_note', 'a phone on its side', 568, 320],
  ['video_note', 'a low window', 1000, 480],
] as const)('%s on %s: the time stays in sight', async (mode, _, width, height) => {
  await page.viewport(width, height);
  onTestFinished(() => page.viewport(414, 896));
  // With its switch the recorder is at its highest.
  const createMicPipeline = () => Promise.reject(new Error('no pipeline'));
  onTestFinished(registerCallAudioProvider({ muteCalls: () => () => undefined, createMicPipeline }));
  await openRecorder(mode);
  await see(button('Стоп')).toBeEnabled();
  const time = page.getByText('/ 1:00').element();
  const buttons = button('Стоп').element().closest('footer');
  await soon(() => {
    // Without a footer the limit is 0, which a time that is in sight can't stay below.
    expect(time.getBoundingClientRect().bottom).toBeLessThan(buttons?.getBoundingClientRect().top ?? 0);
  });
});
