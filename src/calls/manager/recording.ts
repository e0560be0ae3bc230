import type { Clock } from '../../core/platform';

const SLICE_MS = 500;
const BITRATE = 128_000;
/** A recorder that never reports its end must not keep what it has. */
const STOP_TIMEOUT_MS = 2000;
const FORMATS = ['audio/webm;codecs=opus', 'audio/webm', 'audio/ogg', 'audio/mp4'];

interface RecordingParts {
  context: AudioContext;
  clock: Clock;
  onStop(): void;
}

/** Everybody's voice in one file, on this device only. Volumes and devices of the call don't touch it. */
export class Recording {
  readonly startedAt: number;
  readonly #parts: RecordingParts;
  readonly #mixer: GainNode;
  readonly #silence: GainNode;
  readonly #destination: MediaStreamAudioDestinationNode;
  readonly #taps = new Map<MediaStream, AudioNode>();
  readonly #recorder: MediaRecorder;
  readonly #pieces: Blob[] = [];
  #result: Promise<Blob | null> | null = null;

  /** Throws where the platform refuses. */
  constructor(parts: RecordingParts) {
    const { context, clock } = parts;
    this.#parts = parts;
    this.#mixer = new GainNode(context);
    this.#silence = new GainNode(context, { gain: 0 });
    this.#destination = context.createMediaStreamDestination();
    this.#mixer.connect(this.#destination);
    // A graph that leads nowhere audible may be put to sleep.
    this.#mixer.connect(this.#silence).connect(context.destination);

    this.#recorder = createRecorder(this.#destination.stream);
    this.#recorder.addEventListener('dataavailable', ({ data }) => {
      if (data.size > 0) this.#pieces.push(data);
    });
    this.#recorder.start(SLICE_MS);
    this.startedAt = clock.now();
  }

  /** From now on exactly these are recorded. */
  follow(streams: MediaStream[]): void {
    for (const [stream, tap] of this.#taps) {
      if (streams.includes(stream)) continue;
      tap.disconnect();
      this.#taps.delete(stream);
    }
    for (const stream of streams) {
      if (this.#taps.has(stream)) continue;
      const tap = this.#parts.context.createMediaStreamSource(stream);
      tap.connect(this.#mixer);
      this.#taps.set(stream, tap);
    }
  }

  /** Somebody already waits for the file. */
  get isStopping(): boolean {
    return this.#result !== null;
  }

  /** The file, or null when nothing was recorded. Whoever asks again gets the same. */
  stop(): Promise<Blob | null> {
    this.#result ??= this.#finish();
    return this.#result;
  }

  async #finish(): Promise<Blob | null> {
    await new Promise<void>((resolve) => {
      const cancelTimer = this.#parts.clock.after(STOP_TIMEOUT_MS, resolve);
      const done = () => {
        cancelTimer();
        resolve();
      };
      this.#recorder.addEventListener('stop', done);
      this.#recorder.addEventListener('error', done);
      if (this.#recorder.state === 'inactive') done();
      else this.#recorder.stop();
    });
    this.follow([]);
    this.#mixer.disconnect();
    this.#silence.disconnect();
    for (const track of this.#destination.stream.getTracks()) track.stop();
    this.#parts.onStop();
    const type = this.#recorder.mimeType || 'audio/webm';
    return this.#pieces.length > 0 ? new Blob(this.#pieces, { type }) : null;
  }
}

export function canRecord(): boolean {
  return 'MediaRecorder' in globalThis;
}

function createRecorder(stream: MediaStream): MediaRecorder {
  const mimeType = FORMATS.find((format) => MediaRecorder.isTypeSupported(format));
  try {
    return new MediaRecorder(stream, { mimeType, audioBitsPerSecond: BITRATE });
  } catch {
    return new MediaRecorder(stream, { mimeType });
  }
}
