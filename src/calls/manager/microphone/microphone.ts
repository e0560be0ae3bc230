import { exactDevice, openDevices, stopTracks } from '../../../devices/openDevices';
import type { CreateMicrophonePipeline, MicrophonePipeline } from '../microphonePipeline';

/** The only rate at which the noise suppression works. */
const PIPELINE_RATE = 48_000;

export interface MicrophoneParts {
  getContext(): AudioContext;
  createPipeline?: CreateMicrophonePipeline;
  noiseSuppression: boolean;
  noiseSuppressionLevel: number;
  /** Another stream is to be sent, recorded or measured. */
  onChange(): void;
  /** The device is gone. */
  onLost(): void;
}

/** The microphone of a call, from the device to the voice that is sent. */
export class Microphone {
  readonly #parts: MicrophoneParts;
  readonly #ended = new AbortController();
  #raw: MediaStream | null = null;
  #pipeline: MicrophonePipeline | null = null;
  #meter: AnalyserNode | null = null;
  #directTap: AudioNode | null = null;
  #isMuted = false;
  #latestChoice: Promise<void> | null = null;

  constructor(parts: MicrophoneParts) {
    this.#parts = { ...parts };
  }

  /** As it comes from the device. */
  get raw(): MediaStream | null {
    return this.#raw;
  }

  /** As the others get it. */
  get voice(): MediaStream | null {
    return this.#pipeline?.track ? this.#pipeline.stream : this.#raw;
  }

  get isWorkletActive(): boolean {
    return this.#pipeline?.isWorkletActive ?? false;
  }

  /**
   * Opens a device in place of the one before, which goes on until the new one is there. The last choice wins: whoever
   * made an earlier one learns how the last one went.
   */
  open(deviceId: string): Promise<void> {
    const choice: Promise<void> = openDevices({ audio: this.#constraintsFor(deviceId) }, this.#ended.signal).then(
      (raw) => {
        if (choice === this.#latestChoice) return this.#adopt(raw);
        stopTracks(raw);
        return this.#latestChoice ?? undefined;
      },
    );
    this.#latestChoice = choice;
    return choice;
  }

  #adopt(raw: MediaStream): void {
    const [track] = raw.getAudioTracks();
    if (!track) throw new Error('No audio track from microphone');
    if (this.#raw) stopTracks(this.#raw);
    this.#raw = raw;
    track.contentHint = 'speech';
    track.addEventListener('ended', () => {
      if (this.#raw === raw) this.#parts.onLost();
    });
    this.#pipeline?.replaceRawStream(raw);
    this.#process();
  }

  /** Without a device: only listening. */
  release(): void {
    if (this.#raw) stopTracks(this.#raw);
    this.#raw = null;
    this.#process();
  }

  setMuted(muted: boolean): void {
    this.#isMuted = muted;
    this.#pipeline?.setMuted(muted);
    for (const stream of [this.#raw, this.voice]) {
      for (const track of stream?.getAudioTracks() ?? []) track.enabled = !muted;
    }
  }

  /** Off means off: the platform's own suppression goes too. */
  setNoiseSuppression(on: boolean): void {
    this.#parts.noiseSuppression = on;
    this.#process();
  }

  setNoiseSuppressionLevel(level: number): void {
    this.#parts.noiseSuppressionLevel = level;
    this.#pipeline?.setNoiseSuppressionLevel(level);
  }

  /** How loud each frequency of the voice is; null while nothing is sent. */
  getSpectrum(): Uint8Array | null {
    if (!this.#meter || this.#isMuted || !this.voice) return null;
    const spectrum = new Uint8Array(this.#meter.frequencyBinCount);
    this.#meter.getByteFrequencyData(spectrum);
    return spectrum;
  }

  close(): void {
    this.#ended.abort();
    this.release();
    this.#meter?.disconnect();
    this.#meter = null;
  }

  #constraintsFor(deviceId: string): MediaTrackConstraints {
    return {
      echoCancellation: true,
      noiseSuppression: this.#parts.noiseSuppression && !this.#canProcess(),
      autoGainControl: true,
      sampleRate: PIPELINE_RATE,
      channelCount: 1,
      ...exactDevice(deviceId),
    };
  }

  #canProcess(): boolean {
    return Boolean(this.#parts.createPipeline) && this.#parts.getContext().sampleRate === PIPELINE_RATE;
  }

  /** Updates everything behind the device to match it and the current settings. */
  #process(): void {
    const { noiseSuppression } = this.#parts;
    if (!this.#raw || !noiseSuppression || !this.#canProcess()) {
      this.#pipeline?.destroy();
      this.#pipeline = null;
    } else {
      this.#pipeline ??= this.#createPipeline(this.#raw);
    }
    const platformSuppression = noiseSuppression && !this.#pipeline;
    for (const track of this.#raw?.getAudioTracks() ?? []) {
      if (track.getSettings().noiseSuppression === platformSuppression) continue;
      // Many platforms refuse while the microphone is open.
      track
        .applyConstraints({ ...track.getConstraints(), noiseSuppression: platformSuppression })
        .catch(() => undefined);
    }
    for (const track of this.voice?.getAudioTracks() ?? []) track.contentHint = 'speech';
    this.setMuted(this.#isMuted);
    this.#connectMeter();
    this.#parts.onChange();
  }

  #createPipeline(raw: MediaStream): MicrophonePipeline | null {
    const { getContext, createPipeline, noiseSuppressionLevel } = this.#parts;
    const options = {
      audioContext: getContext(),
      noiseSuppression: true,
      noiseSuppressionLevel,
    } as const;
    try {
      return createPipeline?.(raw, options) ?? null;
    } catch (error) {
      console.warn('[WebRTC] Studio mic pipeline fallback to direct mic:', error);
      return null;
    }
  }

  #connectMeter(): void {
    this.#directTap?.disconnect();
    this.#directTap = null;
    if (!this.#raw) return;
    const context = this.#parts.getContext();
    this.#meter ??= new AnalyserNode(context, { fftSize: 256, smoothingTimeConstant: 0.4 });
    if (this.#pipeline) {
      this.#pipeline.connectTap(this.#meter);
    } else {
      this.#directTap = context.createMediaStreamSource(this.#raw);
      this.#directTap.connect(this.#meter);
    }
  }
}
