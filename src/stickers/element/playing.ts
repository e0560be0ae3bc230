import { wait } from '../../core/tools/wait';

/** An animation as the common clock sees it. */
export interface PlayedAnimation {
  /** Shows the frame of this moment. */
  draw(): void;
  /** Goes back by one drawn frame, and at the next call forth again. */
  repeatChange(): void;
  /** It turned out too slow for this device, and stays at its frame. */
  isStopped: boolean;
}

/** A frame this long is felt as a hitch. */
const SLOW_FRAME_MS = 100;
/** What all animations together may take of a frame once it was too long. */
const BEARABLE_MS = 50;
/** How often in a row an animation has to turn out slow: the whole device may be busy for a moment. */
const SLOW_TIMES = 5;
const SCREEN_FRAME_MS = 16;

/** Whoever types or scrolls goes first: for this long after it, animations that would delay a frame of the screen rest. */
const INPUT_MS = 500;
const INPUT_EVENTS = ['keydown', 'input', 'wheel', 'scroll', 'touchmove'];

const playing = new Set<PlayedAnimation>();
const slowTimes = new WeakMap<PlayedAnimation, number>();
let isRunning = false;
let lastInput = Number.NEGATIVE_INFINITY;

const hasInput = () => performance.now() - lastInput < INPUT_MS;
const noteInput = () => {
  lastInput = performance.now();
};

/** Plays until the returned function is called, or until it turns out to be what makes the page slow. */
export function play(animation: PlayedAnimation): () => void {
  if (!animation.isStopped) playing.add(animation);
  if (!isRunning) void run();
  return () => playing.delete(animation);
}

/** One clock for all: only so can be told how long their frames take together, with the painting. */
async function run(): Promise<void> {
  isRunning = true;
  for (const name of INPUT_EVENTS) addEventListener(name, noteInput, { capture: true, passive: true });

  while (playing.size > 0) {
    const time = await timeFrame(() => {
      for (const animation of playing) animation.draw();
    });
    if (time > SCREEN_FRAME_MS) while (hasInput()) await wait(INPUT_MS);
    if (time > SLOW_FRAME_MS) {
      await stopSlowOnes();
      await wait(time);
    }
  }

  for (const name of INPUT_EVENTS) removeEventListener(name, noteInput, { capture: true });
  isRunning = false;
}

/** Each is timed alone, so that none pays for another, nor for whatever else the page is doing. */
async function stopSlowOnes(): Promise<void> {
  const without = await timeChange(() => undefined);
  if (without > BEARABLE_MS) return;

  const timed: { animation: PlayedAnimation; time: number; times: number }[] = [];
  for (const animation of playing) {
    if (hasInput()) return;
    // Meanwhile it may have been paused, and shows the frame that it should.
    const repeatChange = () => playing.has(animation) && animation.repeatChange();
    const time = Math.max(0, (await timeChange(repeatChange)) - without);
    timed.push({ animation, time, times: slowTimes.get(animation) ?? 0 });
  }
  // Of many that are slow only together, it must be the same ones each time.
  timed.sort((one, other) => one.times - other.times || one.time - other.time);
  let total = 0;
  for (const { animation, time, times } of timed) {
    const isBearable = total + time <= BEARABLE_MS;
    if (isBearable) total += time;
    slowTimes.set(animation, isBearable ? 0 : times + 1);
    if (isBearable || times + 1 < SLOW_TIMES) continue;
    animation.isStopped = true;
    playing.delete(animation);
  }
}

/** A change and its return, of which one may be far more work than the other. */
async function timeChange(change: () => unknown): Promise<number> {
  return Math.max(await timeFrame(change), await timeFrame(change));
}

/** From the start of a frame until it is painted. */
function timeFrame(draw: () => unknown): Promise<number> {
  return new Promise((resolve) => {
    requestAnimationFrame(() => {
      const start = performance.now();
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => {
        port1.close();
        resolve(performance.now() - start);
      };
      port2.postMessage(null);
      draw();
    });
  });
}
