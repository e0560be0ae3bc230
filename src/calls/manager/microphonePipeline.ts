/**
 * What a call needs of the sound processing behind a microphone. The call opens the microphone itself and hands
 * the captured stream over; the pipeline answers with the stream to send.
 */
export interface MicrophonePipeline {
  /** The processed sound. It stays the same when the microphone behind it is switched. */
  readonly stream: MediaStream;
  readonly track: MediaStreamTrack | undefined;
  /** The suppression runs on the audio thread. */
  readonly isWorkletActive: boolean;
  /** Silences the output at once, also while the noise suppression is still being loaded. */
  setMuted(muted: boolean): void;
  /** 0 to 100. */
  setNoiseSuppressionLevel(level: number): void;
  /** Goes on with another microphone. The tracks of the old one belong to the caller. */
  replaceRawStream(raw: MediaStream): void;
  /** Feeds the processed sound to a meter as well. */
  connectTap(meter: AudioNode): void;
  /** Releases everything but the given context and the raw stream. */
  destroy(): void;
}

export interface MicrophonePipelineOptions {
  /** The call's own context: the pipeline never closes it. */
  audioContext: AudioContext;
  /** Without it there is no pipeline: the others get the microphone as it is. */
  noiseSuppression: true;
  /** 0 to 100. */
  noiseSuppressionLevel: number;
}

/** Throws where the platform refuses; the call then sends the microphone as it is. */
export type CreateMicrophonePipeline = (raw: MediaStream, options: MicrophonePipelineOptions) => MicrophonePipeline;
