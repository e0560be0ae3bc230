/*
 * Runs the whole microphone pipeline in a real browser and judges it mostly by the loudness of
 * what comes out: hiss that is loud has passed, hiss that is quiet was suppressed. Sound, workers
 * and loading take their own time, so levels and states are polled. A loaded worker outlives a
 * test, which matters to those that need a silent one.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { prepareNoiseSuppression, takeNoiseWorker } from './noiseWorker';
import { createStudioMicPipeline, type StudioMicPipeline } from './studioMicPipeline';

const cleanups: (() => void)[] = [];
afterEach(() => {
  // Taking the entries out empties the list, so the next test doesn't clean up twice.
  for (const clean of cleanups.splice(0)) clean();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

function createContext(sampleRate = 48_000): AudioContext {
  const context = new AudioContext({ sampleRate });
  cleanups.push(() => void context.close());
  return context;
}

/** A microphone in a room full of hiss. */
function createHiss(context: AudioContext): MediaStream {
  const buffer = new AudioBuffer({ length: 48_000, sampleRate: 48_000 });
  buffer.copyToChannel(
    Float32Array.from({ length: 48_000 }, () => Math.random() * 0.1 - 0.05),
    0,
  );
  // One second of hiss goes round for as long as the context runs.
  const source = new AudioBufferSourceNode(context, { buffer, loop: true });
  const microphone = new MediaStreamAudioDestinationNode(context, { channelCount: 1 });
  source.connect(microphone);
  source.start();
  return microphone.stream;
}

function listenTo(pipeline: StudioMicPipeline) {
  const meter = new AnalyserNode(pipeline.context, { fftSize: 2048 });
  // The tap measures the pipeline's sound after its processing, not the raw microphone.
  pipeline.connectTap(meter);
  const sound = new Float32Array(meter.fftSize);
  return () => {
    meter.getFloatTimeDomainData(sound);
    // The root of the mean square over 2048 samples, about 43 ms at 48 kHz.
    return Math.sqrt(sound.reduce((sum, sample) => sum + sample * sample, 0) / sound.length);
  };
}

/** A busy machine plays slowly and with gaps, above all where the page itself suppresses the noise. */
const eventually = <Value>(read: () => Value) => expect.poll(read, { timeout: 30_000 });
/**
 * The hiss is spread evenly up to 0.05 either way, which gives a level of about 0.05 / √3 = 0.029:
 * well above this limit when it passes untouched.
 */
const isLoud = (level: number) => level > 0.01;
/**
 * Exactly 0 doesn't count: it would mean that no sound flows, not that noise is suppressed.
 */
const isQuiet = (level: number) => level > 0 && level < 0.003;

function removeWorklets(context: AudioContext): void {
  // Swallows only the one warning that the failing worklet brings; later ones are printed.
  vi.spyOn(console, 'warn').mockReturnValueOnce();
  // Covers the context's own property, so that adding the module throws and the page's way is
  // tried next.
  Object.defineProperty(context, 'audioWorklet', { value: undefined });
}

async function silenceWorkers(): Promise<void> {
  // Has to come before the stub: a worker left waiting would be taken first, and it does answer.
  (await takeNoiseWorker(async () => undefined))?.terminate(); // the one that an earlier test left loaded
  vi.stubGlobal(
    'Worker',
    class extends Worker {
      constructor() {
        // An empty script starts without an error and never posts READY, so only the time limit
        // and the fallback can end the wait.
        super('data:text/javascript,');
      }
    },
  );
}

it.each([
  // Loaded ahead, as in the app: on a busy machine it takes longer than a microphone waits for it.
  { place: 'on the audio thread', arrange: prepareNoiseSuppression, isWorkletActive: true },
  { place: 'in the page, where there are no worklets', arrange: removeWorklets, isWorkletActive: false },
  { place: 'in the page, when the worker never answers', arrange: silenceWorkers, isWorkletActive: false },
])('suppresses noise $place', async ({ arrange, isWorkletActive }) => {
  const context = createContext();
  await arrange(context);
  const onVadChange = vi.fn();
  const pipeline = createStudioMicPipeline(createHiss(context), {
    audioContext: context,
    noiseSuppression: false,
    onVadChange,
  });
  cleanups.push(pipeline.destroy);
  const listen = listenTo(pipeline);
  // Shows that the hiss gets through at first, without which the quiet later would prove nothing.
  await eventually(listen).toSatisfy(isLoud);

  await pipeline.setNoiseSuppression(true);
  await eventually(() => pipeline.isWorkletActive).toBe(isWorkletActive);
  await eventually(listen).toSatisfy(isQuiet);

  await pipeline.setNoiseSuppression(false);
  await eventually(listen).toSatisfy(isLoud);

  await pipeline.setNoiseSuppression(true);
  // The suppression stays on while the microphone changes, so the new hiss has to become quiet
  // without another call.
  pipeline.replaceRawStream(createHiss(context));
  await eventually(listen).toSatisfy(isQuiet);
  await eventually(() => onVadChange.mock.lastCall).toEqual([expect.any(Number), expect.any(Boolean)]);
});

it('takes a slow worker that answers before the fallback has loaded', async () => {
  await silenceWorkers();
  // Watches the setter, to get hold of the handler that the page gives to the worker.
  const listen = vi.spyOn(Worker.prototype, 'onmessage', 'set');
  const answer = () =>
    listen.mock.lastCall?.[0]?.call({} as Worker, new MessageEvent('message', { data: { ok: true } }));
  // The answer is given as the fallback begins to load, which is after the 2.5 seconds for the
  // worker have passed. This promise never resolves, so the late worker has to win.
  const worker = await takeNoiseWorker(() => new Promise(answer));
  expect(worker).not.toBeNull();
  worker?.terminate();
});

it('stays mute when it was muted while the noise suppression was loading', async () => {
  const context = createContext();
  const pipeline = createStudioMicPipeline(createHiss(context), { audioContext: context, noiseSuppression: true });
  cleanups.push(pipeline.destroy);
  // Comes before ready is awaited, so the end of the loading must not open the sound again.
  pipeline.setMuted(true);
  const listen = listenTo(pipeline);
  await pipeline.ready;
  // Exactly 0, as suppressed hiss would still leave a little.
  await eventually(listen).toBe(0);
  expect(pipeline.track?.enabled).toBe(false);

  pipeline.setMuted(false);
  // Any sound will do: the noise suppression is on, so the hiss stays faint.
  await eventually(listen).toBeGreaterThan(0);
  expect(pipeline.track?.enabled).toBe(true);
});

it('releases what it made, also while it is loading, and nothing else', async () => {
  const context = createContext();
  const microphone = createHiss(context);
  // Without a context given the pipeline makes one of its own, while the guest below borrows the
  // test's.
  const own = createStudioMicPipeline(microphone, { noiseSuppression: true });
  const guest = createStudioMicPipeline(microphone, { audioContext: context, noiseSuppression: true });
  own.destroy();
  guest.destroy();
  // Both promises have to settle even though the pipelines were destroyed while loading.
  await Promise.all([own.ready, guest.ready]);
  expect([own.track?.readyState, guest.track?.readyState]).toEqual(['ended', 'ended']);
  await eventually(() => own.context.state).toBe('closed');
  // The borrowed context and the microphone belong to the caller, so destroying a pipeline leaves
  // them running.
  expect(context.state).toBe('running');
  expect(microphone.getAudioTracks()[0]?.readyState).toBe('live');
  expect(guest.isWorkletActive).toBe(false);
});

it('lets the sound through where the platform runs at another rate', async () => {
  // The denoiser's frames are 10 ms only at 48 kHz, so at this rate no suppression may start.
  const context = createContext(44_100);
  // Every way to suppress noise begins with one of these.
  const starts = [vi.spyOn(context.audioWorklet, 'addModule'), vi.spyOn(context, 'createScriptProcessor')];
  const pipeline = createStudioMicPipeline(createHiss(context), { audioContext: context, noiseSuppression: true });
  cleanups.push(pipeline.destroy);
  await pipeline.ready;
  await eventually(listenTo(pipeline)).toSatisfy(isLoud);
  // Looked at last, when ready has settled and sound flows, so that a start on the way there would
  // have been noticed.
  for (const start of starts) expect(start).not.toHaveBeenCalled();
});
