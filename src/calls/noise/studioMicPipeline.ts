import { clamp } from '../../core/tools/clamp';
import { wait } from '../../core/tools/wait';
import { DENOISER_RATE } from './denoiser';
import { type NoiseStage, startNoiseStage } from './noiseStage';

const USUAL_LEVEL = 75;
/** The microphone itself is heard while the noise suppression is on its way: nobody waits longer for it. */
const READY_TIMEOUT_MS = 2500;

export interface StudioMicOptions {
  /** Stays open after the end. Without it the pipeline has one of its own. */
  audioContext?: AudioContext;
  noiseSuppression: boolean;
  /** 0 to 100. */
  noiseSuppressionLevel?: number;
  /** Several times a second: how likely there is a voice (0 to 1), and whether it counts as speech. */
  onVadChange?(probability: number, isSpeech: boolean): void;
}

export interface StudioMicPipeline {
  readonly context: AudioContext;
  /** The processed sound. It stays the same when the microphone behind it is switched. */
  readonly stream: MediaStream;
  readonly track: MediaStreamTrack | undefined;
  /** Settles once the noise suppression works, is known not to, or lets itself be waited for. Never fails. */
  readonly ready: Promise<void>;
  /** The suppression runs on the audio thread. */
  readonly isWorkletActive: boolean;
  setMuted(muted: boolean): void;
  setNoiseSuppression(on: boolean): Promise<void>;
  setNoiseSuppressionLevel(level: number): void;
  /** Goes on with another microphone. The tracks of the old one belong to the caller. */
  replaceRawStream(raw: MediaStream): void;
  /** Feeds the processed sound to a meter as well. */
  connectTap(meter: AudioNode): void;
  destroy(): void;
}

/**
 * Makes a voice from what a microphone hears: without rumble and noise, and evenly loud. Throws where the platform refuses.
 * The raw stream belongs to the caller.
 */
export function createStudioMicPipeline(raw: MediaStream, options: StudioMicOptions): StudioMicPipeline {
  const context = options.audioContext ?? new AudioContext({ sampleRate: DENOISER_RATE, latencyHint: 'interactive' });
  if (context.state === 'suspended') context.resume().catch(() => undefined);

  const filter = new BiquadFilterNode(context, {
    type: 'highpass',
    Q: Math.SQRT1_2,
    channelCount: 1,
    channelCountMode: 'explicit',
  });
  const compressor = new DynamicsCompressorNode(context, {
    threshold: -18,
    knee: 12,
    ratio: 4,
    attack: 0.003,
    release: 0.15,
  });
  const makeUp = new GainNode(context, { gain: 1.05 });
  const output = new MediaStreamAudioDestinationNode(context, { channelCount: 1 });
  // Some platforms let a graph sleep that leads to no loudspeaker.
  const silence = new GainNode(context, { gain: 0 });
  filter.connect(compressor).connect(makeUp).connect(output);
  makeUp.connect(silence).connect(context.destination);

  let source = context.createMediaStreamSource(raw);
  source.connect(filter);

  const [track] = output.stream.getAudioTracks();
  const ended = new AbortController();
  let stage: NoiseStage | null = null;
  let starting: Promise<void> | null = null;
  let isMuted = false;
  let isOn = options.noiseSuppression;
  let level = clampNsLevel(options.noiseSuppressionLevel);

  /** Applies the settings that changed while the noise suppression was loading. */
  function apply(): void {
    filter.frequency.value = isOn ? 60 + 0.3 * level : 60;
    stage?.change({ enabled: isOn, strength: level / 100, muted: isMuted });
  }

  async function start(): Promise<void> {
    const started = await startNoiseStage(context, ended.signal, options.onVadChange);
    if (!started || ended.signal.aborted) {
      started?.release();
      return;
    }
    stage = started;
    apply();
    filter.disconnect();
    filter.connect(stage.node).connect(compressor);
  }

  /** Loaded only for those who want it. */
  async function suppress(): Promise<void> {
    apply();
    if (!isOn || ended.signal.aborted || context.sampleRate !== DENOISER_RATE) return;
    starting ??= start();
    await Promise.race([starting, wait(READY_TIMEOUT_MS)]);
  }

  return {
    context,
    stream: output.stream,
    track,
    ready: suppress(),
    get isWorkletActive() {
      return stage?.isOnAudioThread ?? false;
    },

    setMuted(muted) {
      isMuted = muted;
      if (track) track.enabled = !muted;
      apply();
    },
    setNoiseSuppression(on) {
      isOn = on;
      return suppress();
    },
    setNoiseSuppressionLevel(next) {
      level = clampNsLevel(next);
      apply();
    },

    replaceRawStream(next) {
      if (ended.signal.aborted) return;
      const nextSource = context.createMediaStreamSource(next);
      source.disconnect();
      source = nextSource;
      stage?.reset();
      source.connect(filter);
    },
    connectTap(meter) {
      if (!ended.signal.aborted) compressor.connect(meter);
    },

    destroy() {
      if (ended.signal.aborted) return;
      ended.abort();
      stage?.release();
      for (const node of [source, filter, compressor, makeUp, silence]) node.disconnect();
      track?.stop();
      if (!options.audioContext) void context.close();
    },
  };
}

/** A whole number from 0 to 100. */
export function clampNsLevel(level: unknown): number {
  return Number.isFinite(level) ? clamp(Math.round(level as number), 0, 100) : USUAL_LEVEL;
}
