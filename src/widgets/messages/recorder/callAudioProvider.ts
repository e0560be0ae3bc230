/** A microphone's sound after cleaning. */
export interface MicPipeline {
  readonly track?: MediaStreamTrack | null;
  /** Settles once the noise suppression works, or is known not to. */
  readonly ready: Promise<unknown>;
  setNoiseSuppression(on: boolean): unknown;
  destroy(): void;
}

/** What the recorder needs of calls. They lie above the widgets, so they register here. */
export interface CallAudioProvider {
  /** Gives the recording the same sound processing as a call. */
  createMicPipeline(raw: MediaStream, options: { noiseSuppression: boolean }): MicPipeline | Promise<MicPipeline>;
  /** Keeps running calls from hearing the recording. The returned function takes that back. */
  muteCalls(): () => void;
}

let registered: CallAudioProvider | null = null;

export function registerCallAudioProvider(provider: CallAudioProvider): () => void {
  registered = provider;
  return () => {
    if (registered === provider) registered = null;
  };
}

export function callAudioProvider(): CallAudioProvider | null {
  return registered;
}
