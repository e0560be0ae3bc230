import { EQ_BANDS } from './equalizer';

/** Element → equaliser → analyser → output. It can't be taken off an element again. */
export interface AudioGraph {
  analyser: AnalyserNode;
  setGains(gains: readonly number[]): void;
  /** Whether it runs. Without a user's gesture the browser doesn't refuse, it just never answers. */
  resume(): Promise<boolean>;
  /** Until the next `resume`. A running graph keeps the audio device awake, even in silence. */
  suspend(): void;
  close(): void;
}

const BAND_QUALITY = 1.1;
const RESUME_TIME_LIMIT_MS = 3000;

/** null where the platform can't: the element then plays straight to the output. */
export function createAudioGraph(element: HTMLMediaElement, gains: readonly number[]): AudioGraph | null {
  let context: AudioContext | undefined;
  try {
    context = new AudioContext();
    return connect(context, element, gains);
  } catch {
    context?.close().catch(() => undefined);
    return null;
  }
}

function connect(context: AudioContext, element: HTMLMediaElement, gains: readonly number[]): AudioGraph {
  const filters = EQ_BANDS.map(
    ({ frequency }, band) =>
      new BiquadFilterNode(context, { type: 'peaking', frequency, Q: BAND_QUALITY, gain: gains[band] ?? 0 }),
  );
  const analyser = new AnalyserNode(context, { fftSize: 256, smoothingTimeConstant: 0.8 });
  // Taken last: from here on the element is heard only through the graph.
  let previous: AudioNode = context.createMediaElementSource(element);
  for (const node of [...filters, analyser, context.destination]) previous = previous.connect(node);

  return {
    analyser,
    setGains(next) {
      for (const [band, filter] of filters.entries()) filter.gain.value = next[band] ?? 0;
    },
    resume: () =>
      new Promise((resolve) => {
        const answer = () => {
          clearTimeout(timer);
          resolve(context.state === 'running');
        };
        const timer = setTimeout(answer, RESUME_TIME_LIMIT_MS);
        context.resume().then(answer, answer);
      }),
    suspend: () => void context.suspend().catch(() => undefined),
    close: () => void context.close().catch(() => undefined),
  };
}
