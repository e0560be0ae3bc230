import { systemClock } from '../../../core/native/clock';
import {
  nativeStartScreenShare,
  nativeStopScreenShare,
  onNativeScreenShareStopped,
} from '../../../core/native/screenShare';
import { createScreenPicture, type ScreenPicture } from './screenPicture';

const OPENING_TIMEOUT_MS = 3500;
/** A screen on which nothing moves may send its first picture late. */
const FIRST_PICTURE_TIMEOUT_MS = 800;

/**
 * The phone's screen, which the Android shell captures and serves as single JPEG pictures. Null when the person declined.
 * The track behaves like that of any screen capture.
 */
export async function acquireNativeScreenStream(): Promise<MediaStream | null> {
  const answer = await nativeStartScreenShare();
  if (!answer.started) {
    if (answer.cancelled) return null;
    throw new Error(answer.error || 'Не удалось запустить демонстрацию экрана');
  }
  try {
    if (!answer.wsUrl) throw new Error('Локальный поток демонстрации экрана недоступен');
    const picture = createScreenPicture(Math.max(2, answer.width || 540), Math.max(2, answer.height || 960));
    await showScreen(answer.wsUrl, picture);
    return picture.stream;
  } catch (error) {
    await nativeStopScreenShare();
    throw error;
  }
}

/** Settles once there is something to see, or fails with the reason. Afterwards the track tells of the end. */
function showScreen(address: string, picture: ScreenPicture): Promise<void> {
  const { track } = picture;
  const stopTrack = track.stop.bind(track);
  const ended = new AbortController();
  const { signal } = ended;
  let newest: ArrayBuffer | null = null;
  let isDrawing = false;

  return new Promise((resolve, reject) => {
    const socket = new WebSocket(address);
    socket.binaryType = 'arraybuffer';
    let isShown = false;
    let cancelTimer = systemClock.after(OPENING_TIMEOUT_MS, () =>
      endWith('Таймаут подключения к локальному потоку экрана'),
    );
    const stopListening = onNativeScreenShareStopped(() => endWith('Демонстрация экрана остановлена'));

    function end(): void {
      if (signal.aborted) return;
      ended.abort();
      cancelTimer();
      stopListening();
      socket.close();
      void nativeStopScreenShare();
      stopTrack();
      picture.close();
    }

    /** Before the start is through it failed; later the screen was simply shared until now. */
    function endWith(reason: string): void {
      if (signal.aborted) return;
      end();
      if (isShown) track.dispatchEvent(new Event('ended'));
      else reject(new Error(reason));
    }

    function settle(): void {
      isShown = true;
      cancelTimer();
      resolve();
    }

    /** Pictures that come while one is drawn replace each other: a slow phone skips some and never lags behind. */
    async function draw(): Promise<void> {
      if (isDrawing) return;
      isDrawing = true;
      while (newest && !signal.aborted) {
        const jpeg = new Blob([newest], { type: 'image/jpeg' });
        newest = null;
        const bitmap = await createImageBitmap(jpeg).catch(() => null);
        try {
          if (bitmap && !signal.aborted) {
            await picture.show(bitmap);
            settle();
          }
        } catch {
          // The next picture may do.
        } finally {
          bitmap?.close();
        }
      }
      isDrawing = false;
    }

    track.stop = end;
    const open = () => {
      cancelTimer();
      cancelTimer = systemClock.after(FIRST_PICTURE_TIMEOUT_MS, settle);
    };
    const receive = ({ data }: MessageEvent) => {
      if (!(data instanceof ArrayBuffer)) return;
      newest = data;
      void draw();
    };
    socket.addEventListener('open', open, { signal });
    socket.addEventListener('message', receive, { signal });
    socket.addEventListener('error', () => isShown || endWith('Ошибка локального потока демонстрации экрана'), {
      signal,
    });
    socket.addEventListener('close', () => endWith('Соединение с потоком экрана закрыто'), { signal });
  });
}
