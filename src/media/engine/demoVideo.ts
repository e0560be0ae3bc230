/*
 * Draws a three-second clip on a canvas, encodes it with WebCodecs and packs it into a WebM behind
 * an object URL. `encodeFrames` has `drawFrame` paint each moment, collects the encoder's chunks
 * and returns them only after a flush. The abort signal is checked before each frame and again
 * before the file is written.
 */
import { Failure } from '../../core/failure';
import type { MediaTrack } from './playerState';
import { type EncodedFrame, writeWebm } from './webm';

const WIDTH = 1280;
const HEIGHT = 720;
const FRAME_RATE = 24;
const SECONDS = 3;
/** VP9: on a busy device VP8 takes several times as long, and its colours come out darker. */
const ENCODING = { codec: 'vp09.00.31.08', width: WIDTH, height: HEIGHT, bitrate: 1_800_000, framerate: FRAME_RATE };

/** Encoded frame by frame. A recorder follows the clock, so on a busy device it drops frames or stretches the clip. */
export async function createDemoVideoTrack(signal: AbortSignal): Promise<MediaTrack> {
  const canvas = Object.assign(document.createElement('canvas'), { width: WIDTH, height: HEIGHT });
  // The encoder reads every frame back.
  const context = canvas.getContext('2d', { alpha: false, willReadFrequently: true });
  // The `typeof` test has to come before `isConfigSupported`: where the global doesn't exist,
  // naming it directly would throw a ReferenceError instead of this Failure.
  if (!context || typeof VideoEncoder === 'undefined' || !(await VideoEncoder.isConfigSupported(ENCODING)).supported) {
    throw new Failure('Браузер не поддерживает генерацию демо-видео');
  }
  const frames = await encodeFrames(context, signal);
  // An abort during the final flush is past the loop's last check. Stopping here means no object
  // URL is created that nobody would receive.
  signal.throwIfAborted();
  const file = writeWebm({ codec: 'V_VP9', width: WIDTH, height: HEIGHT, durationMs: SECONDS * 1000, frames });
  return {
    id: `demovid_${Date.now()}`,
    title: 'QEL Test Video 720p (Demo)',
    artist: 'Видео',
    kind: 'video',
    src: URL.createObjectURL(file),
    duration: SECONDS,
    isObjectUrl: true,
  };
}

async function encodeFrames(context: CanvasRenderingContext2D, signal: AbortSignal): Promise<EncodedFrame[]> {
  const frames: EncodedFrame[] = [];
  // Holds the resolver of the wait in progress. Both the dequeue event and the error callback call
  // it, so a failing encoder ends the wait instead of leaving the loop hanging.
  let resume = () => {};
  const encoder = new VideoEncoder({
    output(chunk) {
      const data = new Uint8Array(chunk.byteLength);
      chunk.copyTo(data);
      // Chunk timestamps are in microseconds: frame 1, at 41,667, becomes 42 ms.
      frames.push({ timeMs: Math.round(chunk.timestamp / 1000), isKey: chunk.type === 'key', data });
    },
    // An encoder that has failed is closed, and throws at its next use.
    error: () => resume(),
  });
  encoder.ondequeue = () => resume();

  try {
    encoder.configure(ENCODING);
    // The bound is inclusive: 73 frames, 0 to 72, with the last at exactly 3 s. Key frames fall on
    // 0, 24, 48 and 72.
    for (let index = 0; index <= SECONDS * FRAME_RATE; index += 1) {
      signal.throwIfAborted();
      const time = index / FRAME_RATE;
      drawFrame(context, time);
      const frame = new VideoFrame(context.canvas, { timestamp: Math.round(time * 1_000_000) });
      try {
        encoder.encode(frame, { keyFrame: index % FRAME_RATE === 0 });
      } finally {
        // The encoder keeps its own reference to the picture, so this one can be released at once,
        // even if `encode` throws.
        frame.close();
      }
      // One frame at a time keeps the memory flat and the page responsive.
      await new Promise<void>((resolve) => {
        // Set in the same task as `encode`, so the dequeue event can't fire before there is a
        // resolver to call.
        resume = resolve;
      });
    }
    // A dequeue only says that the encoder has taken a frame. The flush waits until the remaining
    // chunks have reached `output`, and rejects if the encoder has failed.
    await encoder.flush();
    return frames;
  } finally {
    // Closing a closed encoder throws, which would replace the error already on its way out.
    if (encoder.state !== 'closed') encoder.close();
  }
}

function drawFrame(context: CanvasRenderingContext2D, time: number): void {
  // The centre is given as shares of the canvas, the radius in pixels: x = 0.3 is 384.
  const drawDisc = (x: number, y: number, radius: number, color: string) => {
    context.fillStyle = color;
    context.beginPath();
    context.arc(WIDTH * x, HEIGHT * y, radius, 0, 2 * Math.PI);
    context.fill();
  };
  const drawText = (text: string, baseline: number, font: string, fillStyle: string) => {
    Object.assign(context, { font, fillStyle, textAlign: 'center' });
    context.fillText(text, WIDTH / 2, baseline);
  };

  const ground = context.createLinearGradient(0, 0, WIDTH, HEIGHT);
  ground.addColorStop(0, '#0c1824');
  ground.addColorStop(0.5, '#1b3147');
  ground.addColorStop(1, '#12242c');
  context.fillStyle = ground;
  // The opaque ground covers the previous frame, so it must be painted before everything else.
  context.fillRect(0, 0, WIDTH, HEIGHT);

  drawDisc(0.3 + 0.4 * Math.sin(1.4 * time), 0.45, 160, 'rgba(158, 197, 220, 0.24)');
  drawDisc(0.7 - 0.35 * Math.cos(1.1 * time), 0.58, 140, 'rgba(163, 201, 168, 0.22)');

  context.fillStyle = 'rgba(255,255,255,0.08)';
  for (let x = 80; x < WIDTH; x += 80) context.fillRect(x - 1, 0, 2, HEIGHT);

  drawText('Плеер QEL', 340, 'bold 52px sans-serif', '#f8fafc');
  drawText(`1280x720 HD • ${time.toFixed(1)}s`, 394, '600 28px monospace', '#a3c9a8');
}
