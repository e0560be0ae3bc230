import { Failure } from '../../core/failure';
import type { MediaTrack } from './state';

const WIDTH = 1280;
const HEIGHT = 720;
const FRAME_RATE = 24;
const SECONDS = 3;
const FRAME_INTERVAL_MS = 40;
const CHUNK_MS = 120;
const PREFERRED_TYPE = 'video/webm;codecs=vp8';

/** Takes as long as the video lasts. */
export async function createDemoVideoTrack(signal: AbortSignal): Promise<MediaTrack> {
  const canvas = Object.assign(document.createElement('canvas'), { width: WIDTH, height: HEIGHT });
  const context = canvas.getContext('2d');
  if (!context || !canvas.captureStream || typeof MediaRecorder === 'undefined') {
    throw new Failure('Браузер не поддерживает генерацию демо-видео');
  }
  const stream = canvas.captureStream(FRAME_RATE);
  try {
    const file = await record(context, stream, signal);
    signal.throwIfAborted();
    if (file.size === 0) throw new Error('Nothing was recorded');
    return {
      id: `demovid_${Date.now()}`,
      title: 'QEL Test Video 720p (Demo)',
      artist: 'Видео',
      kind: 'video',
      src: URL.createObjectURL(file),
      duration: SECONDS,
      isObjectUrl: true,
    };
  } finally {
    for (const track of stream.getTracks()) track.stop();
  }
}

async function record(context: CanvasRenderingContext2D, stream: MediaStream, signal: AbortSignal): Promise<Blob> {
  const mimeType = MediaRecorder.isTypeSupported(PREFERRED_TYPE) ? PREFERRED_TYPE : 'video/webm';
  const recorder = new MediaRecorder(stream, { mimeType, videoBitsPerSecond: 1_800_000 });
  const chunks: Blob[] = [];
  recorder.ondataavailable = ({ data }) => chunks.push(data);
  // A recorder that fails stops too.
  const stopped = new Promise((resolve) => recorder.addEventListener('stop', resolve));

  drawFrame(context, 0);
  recorder.start(CHUNK_MS);
  for (let frame = 1; frame <= SECONDS * FRAME_RATE && !signal.aborted; frame += 1) {
    await new Promise((resolve) => setTimeout(resolve, FRAME_INTERVAL_MS));
    drawFrame(context, frame / FRAME_RATE);
  }
  recorder.stop();
  await stopped;
  return new Blob(chunks, { type: 'video/webm' });
}

function drawFrame(context: CanvasRenderingContext2D, time: number): void {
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
  context.fillRect(0, 0, WIDTH, HEIGHT);

  drawDisc(0.3 + 0.4 * Math.sin(1.4 * time), 0.45, 160, 'rgba(158, 197, 220, 0.24)');
  drawDisc(0.7 - 0.35 * Math.cos(1.1 * time), 0.58, 140, 'rgba(163, 201, 168, 0.22)');

  context.fillStyle = 'rgba(255,255,255,0.08)';
  for (let x = 80; x < WIDTH; x += 80) context.fillRect(x - 1, 0, 2, HEIGHT);

  drawText('Плеер QEL', 340, 'bold 52px sans-serif', '#f8fafc');
  drawText(`1280x720 HD • ${time.toFixed(1)}s`, 394, '600 28px monospace', '#a3c9a8');
}
