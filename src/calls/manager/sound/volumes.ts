import { clamp } from '../../../core/tools/clamp';

/** Up to this factor an element plays the voice itself. */
const PLAIN_GAIN = 1.001;
const MAX_GAIN = 4;

export interface Loudness {
  isMuted: boolean;
  /** Of the element, 0 to 1. */
  volume: number;
  /** By how much the voice has to be amplified, 1 for not at all. */
  gain: number;
}

/** What a person is called by: volumes are kept for people, and found by the connection as well. */
export interface VolumeKeys {
  socketId: string;
  userId: string;
}

/** How loud the call and each person in it should be, in percent. */
export class Volumes {
  master = 100;
  isDeafened = false;
  readonly #people = new Map<string, number>();

  setPerson(key: string, percent: number): void {
    this.#people.set(key, percent);
  }

  /** What was set for the connection counts before what was set for the person. */
  getPerson({ socketId, userId }: VolumeKeys): number | undefined {
    return this.#people.get(socketId) ?? this.#people.get(userId);
  }

  loudnessOf(person: VolumeKeys): Loudness {
    if (this.isDeafened) return { isMuted: true, volume: 0, gain: 1 };
    const factor = (this.master / 100) * ((this.getPerson(person) ?? 100) / 100);
    const isLouder = factor > PLAIN_GAIN;
    return {
      isMuted: false,
      volume: clamp(factor, 0, 1),
      gain: isLouder ? Math.min(MAX_GAIN, factor) : 1,
    };
  }
}
