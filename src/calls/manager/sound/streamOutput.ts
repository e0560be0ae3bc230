import { sinkIdOf } from '../../../devices/audioOutput';
import { playWhenAllowed } from './playWhenAllowed';
import type { Loudness } from './volumes';

/** So fast that it feels immediate, so slow that it doesn't crackle. */
const SMOOTH_SECONDS = 0.015;

/** On iPhones and iPads only their own keys change an element's volume. No other browser knows `standalone`. */
const ignoresVolume = () => 'standalone' in navigator;

/** One stream that comes out of the loudspeaker. What its element's volume can't do, an amplifier does. */
export class StreamOutput {
  readonly stream: MediaStream;
  readonly #getContext: () => AudioContext;
  readonly #player: Player;
  #amplifier: Amplifier | null = null;
  #outputId = 'default';

  constructor(stream: MediaStream, getContext: () => AudioContext) {
    this.stream = stream;
    this.#getContext = getContext;
    this.#player = new Player();
  }

  setLoudness({ isMuted, volume, gain }: Loudness): void {
    const factor = ignoresVolume() && !isMuted ? volume * gain : gain;
    if (factor !== 1) this.#amplify(factor);
    else this.#stopAmplifying();
    this.#player.play(this.#amplifier?.output ?? this.stream);
    this.#player.element.muted = isMuted;
    this.#player.element.volume = volume;
  }

  /** Stays with the old device when the new one can't be chosen. */
  async setOutput(deviceId: string): Promise<void> {
    if (deviceId === this.#outputId) return;
    this.#outputId = deviceId;
    await this.#player.element.setSinkId?.(sinkIdOf(deviceId));
  }

  /** Phones pause what plays while the page is hidden. */
  resume(): void {
    this.#player.resume();
    this.#amplifier?.keeper.resume();
  }

  close(): void {
    this.#stopAmplifying();
    this.#player.close();
  }

  #amplify(gain: number): void {
    if (this.#amplifier) {
      const { context } = this.#amplifier.gain;
      this.#amplifier.gain.gain.setTargetAtTime(gain, context.currentTime, SMOOTH_SECONDS);
      return;
    }
    try {
      this.#amplifier = createAmplifier(this.stream, this.#getContext(), gain);
    } catch (error) {
      console.warn('[WebRTC] GainNode boost fallback to direct element:', error);
    }
  }

  #stopAmplifying(): void {
    this.#amplifier?.close();
    this.#amplifier = null;
  }
}

interface Amplifier {
  output: MediaStream;
  gain: GainNode;
  keeper: Player;
  close(): void;
}

function createAmplifier(stream: MediaStream, context: AudioContext, factor: number): Amplifier {
  const source = context.createMediaStreamSource(stream);
  const gain = new GainNode(context, { gain: factor });
  const destination = context.createMediaStreamDestination();
  source.connect(gain).connect(destination);

  // Chromium feeds a graph from a remote stream only while an element plays that stream too.
  const keeper = new Player();
  keeper.element.muted = true;
  keeper.element.volume = 0;
  keeper.play(stream);

  return {
    output: destination.stream,
    gain,
    keeper,
    close: () => {
      source.disconnect();
      gain.disconnect();
      for (const track of destination.stream.getTracks()) track.stop();
      keeper.close();
    },
  };
}

/** An audio element without controls: it is in the page, since some browsers play nothing outside, but never seen. */
class Player {
  readonly element = document.createElement('audio');
  #cancelPlay = () => {};

  constructor() {
    this.element.autoplay = true;
    document.body.append(this.element);
  }

  play(stream: MediaStream): void {
    if (this.element.srcObject === stream) return;
    this.element.srcObject = stream;
    this.#start();
  }

  resume(): void {
    if (this.element.paused && this.element.srcObject) this.#start();
  }

  close(): void {
    this.#cancelPlay();
    this.element.pause();
    this.element.srcObject = null;
    this.element.remove();
  }

  #start(): void {
    this.#cancelPlay();
    this.#cancelPlay = playWhenAllowed(this.element);
  }
}
