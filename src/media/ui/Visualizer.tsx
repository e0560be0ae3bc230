/*
 * Draws the sound of the playing track on a canvas, as bars of the spectrum or as a wave. The
 * engine's state gives the mode, and a paused player counts as "off", for which no canvas is
 * rendered. With a canvas in place, the layout effect starts a frame loop that clears the picture
 * and hands the engine's analyser to one of the two draw functions. A new mode, engine or height
 * ends that loop and starts another.
 */
import { useLayoutEffect, useRef } from 'react';
import type { MediaPlayerEngine } from '../engine/MediaPlayerEngine';
import { useMediaPlayerEngine } from '../engine/useMediaPlayerEngine';

const WIDTH = 420;
const BAR_COUNT = 40;
const BAR_GAP = 2;
const MIN_BAR_HEIGHT = 4;
const HEADROOM = 10;

/** The sound of the playing track. Mount it only where it is seen: it draws on every frame. */
export function Visualizer({ engine, height = 68 }: { engine: MediaPlayerEngine; height?: number }) {
  const mode = useMediaPlayerEngine(engine, (state) => (state.playing ? state.visualizerMode : 'off'));
  const canvas = useRef<HTMLCanvasElement>(null);

  // Ends in the same moment as its canvas: a frame in between would find no colours.
  useLayoutEffect(() => {
    const context = canvas.current?.getContext('2d');
    if (!context) return undefined;
    // A live object: when the page's theme changes, the next frame already reads the new colours.
    const theme = getComputedStyle(context.canvas);
    const draw = mode === 'wave' ? drawWave : drawBars;
    // The browser gives a hidden page no animation frames, so the loop rests by itself.
    let request = requestAnimationFrame(function drawFrame() {
      // Asked for anew in each frame, so an analyser that appears later is picked up without
      // restarting the loop.
      const analyser = engine.getAnalyser();
      context.clearRect(0, 0, WIDTH, height);
      if (analyser) draw(context, analyser, theme);
      request = requestAnimationFrame(drawFrame);
    });
    return () => cancelAnimationFrame(request);
  }, [engine, mode, height]);

  if (mode === 'off') return null;
  return <canvas ref={canvas} width={WIDTH} height={height} style={{ display: 'block', maxWidth: '100%', height }} />;
}

function drawBars(context: CanvasRenderingContext2D, analyser: AnalyserNode, theme: CSSStyleDeclaration): void {
  const { height } = context.canvas;
  const levels = new Uint8Array(analyser.frequencyBinCount);
  analyser.getByteFrequencyData(levels);
  // With 1024 bins the step is 25, and the bars read bins 0, 25, up to 975. With fewer than 40
  // bins the step is 1, and bars past the end count as silent.
  const step = Math.max(1, Math.floor(levels.length / BAR_COUNT));
  const pitch = WIDTH / BAR_COUNT;
  const [low, high] = [theme.getPropertyValue('--qel-accent-2'), theme.getPropertyValue('--qel-accent-light')];

  for (let bar = 0; bar < BAR_COUNT; bar++) {
    // At height 68, level 255 gives 58 px and level 0 still gives 4.
    const barHeight = Math.max(MIN_BAR_HEIGHT, ((levels[bar * step] ?? 0) / 255) * (height - HEADROOM));
    const fill = context.createLinearGradient(0, height, 0, height - barHeight);
    fill.addColorStop(0, low || theme.color);
    fill.addColorStop(1, high || theme.color);
    context.fillStyle = fill;
    context.fillRect(bar * pitch, height - barHeight, pitch - BAR_GAP, barHeight);
  }
}

function drawWave(context: CanvasRenderingContext2D, analyser: AnalyserNode, theme: CSSStyleDeclaration): void {
  const samples = new Uint8Array(analyser.frequencyBinCount);
  analyser.getByteTimeDomainData(samples);
  context.lineWidth = 2.2;
  context.strokeStyle = theme.getPropertyValue('--qel-accent');
  context.beginPath();
  for (const [index, sample] of samples.entries()) {
    // Silence is sample 128, which lands in the middle: 34 of 68 px. Sample 0 touches the top
    // edge.
    context.lineTo((index * WIDTH) / samples.length, ((sample / 128) * context.canvas.height) / 2);
  }
  context.stroke();
}
