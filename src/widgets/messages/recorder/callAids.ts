/** A microphone's sound after cleaning. */
export interface MicPipeline {
  readonly track?: MediaStreamTrack | null;
  /** Settles once the noise suppression works, or is known not to. */
  readonly ready: Promise<unknown>;
  setNoiseSuppression(on: boolean): unknown;
  destroy(): void;
}

/** What calls lend to the recorder. They lie above the widgets, so they register here. */
export interface CallAids {
  createMicPipeline(raw: MediaStream, options: { noiseSuppression: boolean }): MicPipeline | Promise<MicPipeline>;
  /** Keeps running calls from hearing the recording. The returned function takes that back. */
  muteCalls(): () => void;
}

let registered: CallAids | null = null;

export function registerCallAids(aids: CallAids): () => void {
  registered = aids;
  return () => {
    if (registered === aids) registered = null;
  };
}

export function callAids(): CallAids | null {
  return registered;
}
