/*
 * Drives the recorder dialog in a real browser, from the first press to the file handed to
 * `onSend`. The page's `getUserMedia` is wrapped so that each track it gives out is noted, and the
 * tests can ask which devices are still on after sending, closing or unmounting. Sent files are
 * played through, to compare their real length with the reported one.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { CircleRecorderModal } from './CircleRecorderModal';
import { registerCallAids } from './callAids';
import type { NoteMode } from './recordedNote';

const button = (name: string) => page.getByRole('button', { name });

/** Every device the page has opened: none may stay on. */
const opened: MediaStreamTrack[] = [];
const { getUserMedia } = navigator.mediaDevices;
navigator.mediaDevices.getUserMedia = async (constraints) => {
  // Taken off its object, the method has lost its `this`, so it is passed back in.
  const stream = await getUserMedia.call(navigator.mediaDevices, constraints);
  opened.push(...stream.getTracks());
  return stream;
};
/**
 * The kinds of the tracks still running. Stopped tracks stay in the list but don't count, so an
 * empty result means every device noted was released.
 */
const lampsOn = () => opened.filter(({ readyState }) => readyState === 'live').map(({ kind }) => kind);

afterEach(() => {
  // Emptied in place, because the wrapper keeps pushing into this same array.
  opened.length = 0;
  // The noise suppression choice is stored there and would reach the next test.
  localStorage.clear();
});

async function openRecorder(mode: NoteMode) {
  const onSend = vi.fn<(file: File, duration: number, mode: NoteMode) => void>();
  const onClose = vi.fn();
  const screen = await render(<CircleRecorderModal mode={mode} onSend={onSend} onClose={onClose} />);
  await button('Начать запись').click();
  return { onSend, onClose, screen };
}

/** Plays the file to its end and tells how long it was. */
async function playThrough(file: File): Promise<{ seconds: number; width: number; height: number }> {
  const video = document.createElement('video');
  // Browsers may refuse to start a video with sound that nobody pressed.
  video.muted = true;
  video.playbackRate = 4;
  video.src = URL.createObjectURL(file);
  await video.play();
  await new Promise((resolve) => {
    video.onended = resolve;
  });
  URL.revokeObjectURL(video.src);
  // Read after the end, when the length is known even if the file's header doesn't state it.
  return { seconds: video.duration, width: video.videoWidth, height: video.videoHeight };
}

/**
 * Waits for the recorder's own clock to show this time, with room for a slow start.
 */
const recordFor = (text: string) => expect.element(page.getByText(text), { timeout: 10_000 }).toBeVisible();

test('a voice note is recorded, listened to and sent', async () => {
  const { onSend } = await openRecorder('voice');
  await expect.element(page.getByRole('dialog', { name: 'Идёт запись голоса' })).toBeVisible();
  await recordFor('0:02');
  await button('Стоп').click();

  await expect.element(page.getByText(/^Длительность: 0:02 • Opus 96 кбит\/с$/)).toBeVisible();
  expect(lampsOn()).toEqual([]);
  await button('Воспроизвести').click();
  await expect.element(page.getByText('0:01 / 0:02')).toBeVisible();

  await button('Отправить').click();
  // The empty defaults let a missing call reach the clear error below instead of failing in the
  // destructuring.
  const [[file, duration, mode] = []] = onSend.mock.calls;
  if (!file || !duration) throw new Error('Nothing was sent');
  expect([file.name, file.type, mode]).toEqual(['voice_note.webm', 'audio/webm;codecs=opus', 'voice']);
  // The length is passed on with its fraction, not as the whole seconds the clock shows.
  expect(duration % 1).not.toBe(0);
  expect(Math.abs((await playThrough(file)).seconds - duration)).toBeLessThan(0.5);
});

test('the camera changes in the middle of a round note, and it stays one film', async () => {
  const { onSend } = await openRecorder('video_note');
  await recordFor('0:01');
  await button('Переключить на основную камеру').click();
  await expect.element(page.getByText('Основная')).toBeVisible();
  await expect.element(button('Переключить на фронтальную камеру')).toBeEnabled();
  await recordFor('0:02');
  await button('Отправить').click();

  // The file may come some time after the press, so the call is waited for before the devices are
  // checked.
  await vi.waitFor(() => expect(onSend).toHaveBeenCalledOnce());
  expect(lampsOn()).toEqual([]);
  const cameras = opened.filter(({ kind }) => kind === 'video').map((track) => track.getSettings().deviceId);
  // Stopped tracks are still in the list, so both cameras are counted. Opening the same one twice
  // would give 1.
  expect(new Set(cameras).size).toBe(2);
  const [[file, duration] = []] = onSend.mock.calls;
  if (!file || !duration) throw new Error('Nothing was sent');
  expect(file.name).toBe('video_circle.webm');
  const film = await playThrough(file);
  // The picture has to be square and keep its size, whichever camera filmed it.
  expect([film.width, film.height]).toEqual([480, 480]);
  expect(Math.abs(film.seconds - duration)).toBeLessThan(0.5);
});

test('"Заново" opens the devices again, and closing drops the recording', async () => {
  const { onSend, onClose, screen } = await openRecorder('video_note');
  await button('Стоп').click();
  await expect.element(button('Воспроизвести предпросмотр')).toBeVisible();
  await button('Заново').click();
  await button('Начать запись').click();
  // Exactly one of each: a device left on from the first take would appear here twice. Sorted,
  // since the order of tracks doesn't matter.
  expect(lampsOn().toSorted()).toEqual(['audio', 'video']);
  await userEvent.keyboard('{Escape}');
  expect(onClose).toHaveBeenCalledOnce();
  // `onClose` is a mock and removes nothing, so the test takes the dialog away itself, as its
  // owner would.
  await screen.unmount();
  expect(lampsOn()).toEqual([]);
  expect(onSend).not.toHaveBeenCalled();
});

test('without a microphone it says so, and there is nothing to press but closing', async () => {
  // Laid over the wrapper above; `mockRestore` puts the wrapper back for the next test.
  const refuse = vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockRejectedValue(new Error('NotAllowedError'));
  await render(<CircleRecorderModal mode="voice" onSend={() => undefined} onClose={() => undefined} />);
  await expect
    .element(page.getByRole('alert'))
    .toHaveTextContent('Не удалось получить доступ к микрофону. Проверьте разрешения браузера.');
  await expect.element(button('Начать запись')).not.toBeInTheDocument();
  await expect.element(button('Отмена')).toBeEnabled();
  refuse.mockRestore();
});

test('calls lend their noise suppression and fall silent meanwhile', async () => {
  const setNoiseSuppression = vi.fn();
  const unmute = vi.fn();
  const muteCalls = vi.fn(() => unmute);
  // Hands back the raw microphone track and a `ready` that never settles, so recording has to
  // begin without it.
  const createMicPipeline = vi.fn((raw: MediaStream) => ({
    track: raw.getAudioTracks()[0],
    ready: new Promise(() => {}), // never works, and is not waited for long
    setNoiseSuppression,
    destroy: () => undefined,
  }));
  const forget = registerCallAids({ muteCalls, createMicPipeline });
  const { screen } = await openRecorder('voice');
  const noise = page.getByRole('switch', { name: 'Шумодав RNNoise (48 кГц)' });
  await noise.click();
  await expect.element(noise).toHaveTextContent('ВЫКЛ');
  expect(setNoiseSuppression).toHaveBeenCalledWith(false);
  expect(localStorage.getItem('qel_voice_note_ns')).toBe('0');
  // Calls stay silent for as long as the dialog is there; only unmounting gives them their sound
  // back, and just once.
  expect(unmute).not.toHaveBeenCalled();
  await screen.unmount();
  expect(unmute).toHaveBeenCalledOnce();
  expect(lampsOn()).toEqual([]);
  // Takes the helpers away again, so that they don't outlast this test.
  forget();
});
