/*
 * Runs acquireNativeScreenStream in a browser against a played shell and socket. `install` sets
 * the shell's answer to a start, counts its stops and keeps the listener for the end of a capture
 * as `endCapture`. Every WebSocket that is opened is the one shared `socket`, through which a test
 * says what the shell would send. Events said before the listeners are attached are lost, so each
 * test first lets the start get that far.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { NativeScreenShareStart } from '../../../core/native/screenShare';
import { acquireNativeScreenStream } from './nativeScreenStream';

class TestSocket extends EventTarget {
  isClosed = false;
  say(event: Event): void {
    this.dispatchEvent(event);
  }
  /**
   * Only noted: no 'close' event follows, so what a test sees at the end doesn't come from one.
   */
  close(): void {
    this.isClosed = true;
  }
}

let socket: TestSocket;
let stops: number;
let endCapture: () => void;

/** The shell, answering a start in this way. */
function install(answer: NativeScreenShareStart): void {
  vi.stubGlobal('__QEL_TEST_CALL_PLUGIN__', {
    startScreenShare: async () => answer,
    stopScreenShare: async () => {
      stops += 1;
    },
    addListener: async (_: string, listener: () => void) => {
      endCapture = listener;
      return { remove: async () => undefined };
    },
  });
}

beforeEach(() => {
  stops = 0;
  socket = new TestSocket();
  // A function that returns an object makes `new` give that object. An arrow function would not
  // do, as it can't be called with `new`.
  vi.stubGlobal('WebSocket', function open() {
    return socket;
  });
  install({ started: true, wsUrl: 'ws://screen' });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

async function picture(width: number, height: number): Promise<MessageEvent> {
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext('2d')?.fillRect(0, 0, 1, 1);
  const jpeg = await canvas.convertToBlob({ type: 'image/jpeg' });
  return new MessageEvent('message', { data: await jpeg.arrayBuffer() });
}

/** Starts the capture, as far as the socket. */
async function begin() {
  const listens = vi.spyOn(socket, 'addEventListener');
  const stream = acquireNativeScreenStream();
  await expect.poll(() => listens.mock.calls.length).toBeGreaterThan(0);
  // Wrapped in an object, because an async function would wait for a bare promise, and this one
  // settles only after the test has spoken through the socket.
  return { stream };
}

describe.each(['generated', 'painted'])('the screen of a phone, %s', (way) => {
  beforeEach(() => {
    // Without the generator the track is painted on a canvas instead.
    if (way === 'painted') vi.stubGlobal('MediaStreamTrackGenerator', undefined);
  });

  it('is shown picture by picture, the newest first, until the shell ends it', async () => {
    const decode = vi.spyOn(window, 'createImageBitmap');
    const [first, newest] = [await picture(10, 20), await picture(64, 128)];
    const skipped = [await picture(30, 40), await picture(50, 60)];
    const starting = await begin();
    socket.say(new Event('open'));
    socket.say(new MessageEvent('message', { data: 'text' }));
    // `first` is being decoded as soon as it is said. The other three come meanwhile and replace
    // each other, so 30×40 and 50×60 are never decoded and 64×128 is next.
    for (const one of [first, ...skipped, newest]) socket.say(one);
    const stream = await starting.stream;
    const decoded = () => decode.mock.calls.map(([jpeg]) => (jpeg as Blob).size);
    await expect.poll(decoded).toEqual([first, newest].map(({ data }) => data.byteLength));

    const video = document.createElement('video');
    video.muted = true;
    video.srcObject = stream;
    void video.play();
    const sizeAfterNext = () => {
      // What came before the video was there, it doesn't show.
      socket.say(newest);
      return [video.videoWidth, video.videoHeight];
    };
    await expect.poll(sizeAfterNext).toEqual([64, 128]);

    const ended = vi.fn();
    stream?.getVideoTracks()[0]?.addEventListener('ended', ended);
    endCapture();
    // Something was already shown, so the end reaches the track as an 'ended' event instead of
    // failing the start.
    expect([ended.mock.calls.length, socket.isClosed, stops]).toEqual([1, true, 1]);
  });
});

it('ends with the call, which needs no event for it', async () => {
  const starting = await begin();
  vi.useFakeTimers();
  socket.say(new Event('open'));
  // No picture has come, but 800 ms after 'open' the start counts as done.
  vi.advanceTimersByTime(800);
  const track = (await starting.stream)?.getVideoTracks()[0];
  const ended = vi.fn();
  track?.addEventListener('ended', ended);
  // This `stop` is the replaced one: it also closes the socket and stops the shell, but fires no
  // 'ended'. The 'close' said next finds no listener any more.
  track?.stop();
  socket.say(new Event('close'));
  expect([track?.readyState, ended.mock.calls.length, socket.isClosed, stops]).toEqual(['ended', 0, true, 1]);
});

describe('a screen that cannot be shared', () => {
  it.each<[string, NativeScreenShareStart, string | null]>([
    ['declined', { started: false, cancelled: true }, null],
    ['refused by the shell', { started: false, error: 'Нет места' }, 'Нет места'],
    ['refused without a reason', { started: false }, 'Не удалось запустить демонстрацию экрана'],
    ['without an address', { started: true }, 'Локальный поток демонстрации экрана недоступен'],
  ])('%s', async (_, answer, expected) => {
    install(answer);
    const result = await acquireNativeScreenStream().catch((error: Error) => error.message);
    // The shell is told to stop only what it had started, so a missing address counts one stop and
    // a refusal none.
    expect([result, stops]).toEqual([expected, answer.started ? 1 : 0]);
  });

  it.each<[string, () => void, string]>([
    ['an error', () => socket.say(new Event('error')), 'Ошибка локального потока демонстрации экрана'],
    ['a closed connection', () => socket.say(new Event('close')), 'Соединение с потоком экрана закрыто'],
    ['the end of the capture', () => endCapture(), 'Демонстрация экрана остановлена'],
    ['silence', () => vi.advanceTimersByTime(3500), 'Таймаут подключения к локальному потоку экрана'],
  ])('because of %s', async (_, happen, expected) => {
    // Must come before the start, so that the opening timeout of 3500 ms runs on the fake clock.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const result = acquireNativeScreenStream().catch((error: Error) => error.message);
    // Lets the promises of the played shell settle, until the socket has its listeners.
    for (let tick = 0; tick < 10; tick += 1) await Promise.resolve();
    happen();
    expect(await result).toBe(expected);
    // More than one stop is fine: both the end of the socket and the failed start ask for it.
    expect([socket.isClosed, stops > 0]).toEqual([true, true]);
  });
});
