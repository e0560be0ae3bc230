/*
 * Drives the automatic cut with a scripted model worker, to check when the classic removal takes
 * over, what the user is told and how long a worker lives. `startCut` begins a cut, the test
 * answers through `models`, and only then awaits the result. The pixel jobs run for real, on the
 * test's own thread.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { CLEAR, PAPER, paint, RED, within } from '../pixels/testing/pictures';

const picture = (pixels: Uint8ClampedArray) => ({ data: pixels, width: 40, height: 40 }) as ImageData;
const source = picture(paint(40, (x, y) => (within(x, y, 10, 29) ? RED : PAPER)).pixels);
const CLASSIC_STATUS = 'Умная очистка фона по контуру...';

let models: ScriptedWorker[];

/** The test speaks for the model. The pixel worker never loads, so its work falls to the caller's thread. */
class ScriptedWorker {
  onmessage?: (event: { data: unknown }) => void;
  onerror?: (event: Event) => void;
  terminate = vi.fn();
  private id = 0;

  constructor(url: URL) {
    // The error waits for a microtask because the caller can set `onerror` only after the
    // constructor has returned.
    if (url.pathname.includes('model')) models.push(this);
    else queueMicrotask(() => this.onerror?.(new Event('error')));
  }

  postMessage({ id }: { id: number }) {
    // A reply carries the id of the latest call, so a worker that is used again answers the newer
    // cut.
    this.id = id;
  }

  reply(fields: object) {
    this.onmessage?.({ data: { id: this.id, ...fields } });
  }
}

beforeEach(() => {
  models = [];
  // The worker connection lives at module level. A fresh import for each test keeps workers from
  // leaking between tests, while repeated `startCut` calls within one test share the connection.
  vi.resetModules();
  vi.useFakeTimers();
  vi.stubGlobal('Worker', ScriptedWorker);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

async function startCut(preferAi?: boolean) {
  const { runAutoBackgroundRemoval } = await import('./autoCut');
  const statuses: string[] = [];
  // The promise is wrapped in an object: returned bare from an async function, it would be awaited
  // before the test could make the model answer.
  return { statuses, result: runAutoBackgroundRemoval(source, { preferAi, onStatus: (text) => statuses.push(text) }) };
}

test.each<[string, (model?: ScriptedWorker) => unknown]>([
  ['fails', (model) => model?.reply({ error: 'No memory' })],
  ['cannot be loaded', (model) => model?.onerror?.(new Event('error'))],
  ['keeps everything', (model) => model?.reply({ output: source })],
  ['keeps nothing', (model) => model?.reply({ output: picture(paint(40, () => CLEAR).pixels) })],
  [
    'keeps specks that finishing takes away',
    (model) => model?.reply({ output: picture(paint(40, (x, y) => (x % 10 || y % 10 ? CLEAR : RED)).pixels) }),
  ],
  ['takes 28 seconds', () => vi.advanceTimersByTime(28_000)],
])('the classic removal steps in when the model %s', async (_, misbehave) => {
  const { statuses, result } = await startCut();
  misbehave(models[0]);
  const { picture, usedAi } = await result;
  // Progress that arrives after the cut has ended must not add a status.
  models[0]?.reply({ progress: { stage: 'fetch', current: 1, total: 2 } });

  expect(statuses).toEqual(['ИИ анализирует контур...', CLASSIC_STATUS]);
  // Alpha is the fourth byte of a pixel. The corner is erased, pixel (20, 20) inside the red
  // square stays, and the source keeps its opaque corner because the job works on a clone.
  expect([usedAi, picture.data[3], picture.data[(20 * 40 + 20) * 4 + 3], source.data[3]]).toEqual([false, 0, 255, 255]);
});

// A total of 0 is dropped, 8 of 8 is capped at 99%, and 1 of 2 gives 50%.
test('progress is told in percent, never as finished and never without a total', async () => {
  const { statuses } = await startCut();
  models[0]?.reply({ progress: { stage: 'fetch', current: 5, total: 0 } });
  models[0]?.reply({ progress: { stage: 'fetch', current: 8, total: 8 } });
  models[0]?.reply({ progress: { stage: 'inference', current: 1, total: 2 } });
  expect(statuses.slice(1)).toEqual(['Загрузка ИИ-модели: 99%', 'ИИ вырезает фон: 50%']);
});

test('a slow model keeps its worker, a failed one gets a new one, an idle one is released', async () => {
  const slow = await startCut();
  vi.advanceTimersByTime(28_000);
  await slow.result;
  const failing = await startCut();
  // The cut that timed out left its worker alive, so the second cut has created no other.
  expect(models).toHaveLength(1);

  models[0]?.reply({ error: 'Offline' });
  await failing.result;
  const next = await startCut();
  models[1]?.reply({ output: picture(paint(40, (x, y) => (within(x, y, 10, 29) ? RED : CLEAR)).pixels) });
  expect((await next.result).usedAi).toBe(true);

  expect(models[1]?.terminate).not.toHaveBeenCalled();
  vi.runAllTimers();
  // The first worker was ended once by its failure, the second once by the idle timer.
  expect(models.map((model) => model.terminate.mock.calls.length)).toEqual([1, 1]);
});

test('the model is not loaded when it is not wanted', async () => {
  const { statuses, result } = await startCut(false);
  await result;
  expect([models, statuses]).toEqual([[], [CLASSIC_STATUS]]);
});
