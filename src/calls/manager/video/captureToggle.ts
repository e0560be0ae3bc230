import { stopTracks } from '../../../devices/openDevices';

export interface CaptureToggleParts {
  /** Null when the person declined. */
  capture(): Promise<MediaStream | null>;
  onFailure(error: unknown): void;
  /** The stream came, went or shows something else. */
  onChange(): void;
}

/**
 * A camera or a screen. Opening one takes seconds, so the button only sets `isWanted`, and a stream that arrives
 * when it is no longer wanted is stopped again.
 */
export class CaptureToggle {
  readonly #parts: CaptureToggleParts;
  #isWanted = false;
  #stream: MediaStream | null = null;
  /** Only one thing is opened at a time: two would fight for the device. */
  #opening: Promise<void> | null = null;

  constructor(parts: CaptureToggleParts) {
    this.#parts = parts;
  }

  get isWanted(): boolean {
    return this.#isWanted;
  }

  get stream(): MediaStream | null {
    return this.#stream;
  }

  /** Gives whether it is on afterwards. */
  async set(on: boolean): Promise<boolean> {
    this.#isWanted = on;
    if (!on) this.#stop();
    while (this.#isWanted && !this.#stream) await this.#openOnce(() => this.#open());
    return on && this.#stream !== null;
  }

  /** Puts another picture in place of the old one. Gives whether there is one. */
  async replace(capture: () => Promise<MediaStream | null>): Promise<boolean> {
    const stream = this.#stream;
    if (!stream || this.#opening) return false;
    await this.#openOnce(async () => {
      const next = await capture().catch(() => null);
      const track = next?.getVideoTracks()[0];
      if (this.#stream !== stream) return void (next && stopTracks(next));
      if (!next || !track) return void (await this.set(false));
      stopTracks(stream);
      this.#show(next, track);
    });
    return this.#stream !== null && this.#stream !== stream;
  }

  #openOnce(task: () => Promise<void>): Promise<void> {
    this.#opening ??= task().finally(() => {
      this.#opening = null;
    });
    return this.#opening;
  }

  async #open(): Promise<void> {
    let captured: MediaStream | null = null;
    try {
      captured = await this.#parts.capture();
    } catch (error) {
      if (this.#isWanted) this.#parts.onFailure(error);
    }
    const track = captured?.getVideoTracks()[0];
    if (captured && track && this.#isWanted) {
      this.#show(captured, track);
    } else {
      this.#isWanted = false;
      if (captured) stopTracks(captured);
    }
  }

  #show(stream: MediaStream, track: MediaStreamTrack): void {
    this.#stream = stream;
    // Unplugged, or stopped with the platform's own button.
    track.addEventListener('ended', () => {
      if (this.#stream === stream) void this.set(false);
    });
    this.#parts.onChange();
  }

  #stop(): void {
    if (!this.#stream) return;
    stopTracks(this.#stream);
    this.#stream = null;
    this.#parts.onChange();
  }
}
