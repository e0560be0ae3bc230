import { StreamOutput } from '../../../calls/manager/sound/streamOutput';
import { sinkIdOf } from '../../../devices/audioOutput';

/** Up to this factor the element plays the clip itself. */
const PLAIN_VOLUME = 1.01;
/** The amplifier's output lags behind the element: closing it at once would cut the last sound. */
const AMPLIFIER_LAG_MS = 150;

export interface ClipOutput {
  deafened: boolean;
  volume: number;
  sinkId: string;
}

interface ClipParts {
  getContext(): AudioContext;
  onEnded(): void;
  onError(): void;
}

/** One sound file on its way to the loudspeaker. */
export class Clip {
  readonly #parts: ClipParts;
  readonly #url: string;
  readonly #element: HTMLAudioElement;
  #boost: { source: AudioNode; heard: StreamOutput } | null = null;
  #ending: ReturnType<typeof setTimeout> | undefined;
  /** The output that the element was last asked for; "" is the default one. */
  #deviceId = '';
  #isClosed = false;

  constructor(sound: Blob, parts: ClipParts) {
    this.#parts = parts;
    this.#url = URL.createObjectURL(sound);
    this.#element = new Audio(this.#url);
    this.#element.onerror = () => parts.onError();
    this.#element.onended = () => this.#end();
    // Paused by the system (an incoming call, a headset's button), it would hold the echo guard for ever.
    this.#element.onpause = () => this.#end();
  }

  /** Fails when the platform refuses to play it. */
  async play(output: ClipOutput): Promise<void> {
    // The first word must not come out of the wrong device.
    await this.setOutput(output);
    if (!this.#isClosed) await this.#element.play();
  }

  /** Never fails: a device that can't be chosen leaves the sound where it is. */
  async setOutput({ deafened, volume, sinkId }: ClipOutput): Promise<void> {
    const element = this.#element;
    const loudness = { isMuted: deafened, volume: Math.min(1, volume), gain: volume > PLAIN_VOLUME ? volume : 1 };
    if (loudness.gain > 1) this.#boost ??= this.#createBoost();
    this.#boost?.heard.setLoudness(loudness);
    element.muted = deafened;
    element.volume = this.#boost ? 1 : loudness.volume;

    const deviceId = sinkIdOf(sinkId);
    try {
      if (this.#boost) await this.#boost.heard.setOutput(deviceId || 'default');
      else await this.#switchElement(deviceId);
    } catch (error) {
      if (!this.#isClosed) console.warn('[VoiceBot] Failed to choose the output:', error);
    }
  }

  close(): void {
    this.#isClosed = true;
    clearTimeout(this.#ending);
    this.#boost?.source.disconnect();
    this.#boost?.heard.close();
    for (const track of this.#boost?.heard.stream.getTracks() ?? []) track.stop();

    const element = this.#element;
    element.onerror = null;
    element.onended = null;
    element.onpause = null;
    element.pause();
    element.removeAttribute('src');
    element.load();
    URL.revokeObjectURL(this.#url);
  }

  /** Asking for the output that the element already has would delay the first word by several milliseconds. */
  async #switchElement(deviceId: string): Promise<void> {
    if (deviceId === this.#deviceId) return;
    this.#deviceId = deviceId;
    await this.#element.setSinkId?.(deviceId);
  }

  #end(): void {
    if (this.#element.error) this.#parts.onError();
    else if (this.#boost) this.#ending ??= setTimeout(() => this.#parts.onEnded(), AMPLIFIER_LAG_MS);
    else this.#parts.onEnded();
  }

  /** Through a stream, as a person's voice in the call: a context's own output would ignore the chosen device. */
  #createBoost(): { source: AudioNode; heard: StreamOutput } | null {
    try {
      const context = this.#parts.getContext();
      const destination = context.createMediaStreamDestination();
      const source = context.createMediaElementSource(this.#element);
      source.connect(destination);
      return { source, heard: new StreamOutput(destination.stream, () => context) };
    } catch (error) {
      console.warn('[VoiceBot] Failed to amplify a clip:', error);
      return null;
    }
  }
}
