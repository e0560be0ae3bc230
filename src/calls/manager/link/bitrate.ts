import type { LinkState } from './statistics';

const MIDDLE = 64_000;
const LOWEST = 42_000;
/** One bad moment says nothing yet. */
const TICKS_IN_A_ROW = 2;

/** Gives way on a crowded link, and climbs back to what was chosen when it is free again. */
export class BitrateLadder {
  #top: number;
  #current: number;
  #congestedTicks = 0;
  #goodTicks = 0;

  constructor(chosen: number) {
    this.#top = chosen;
    this.#current = chosen;
  }

  get current(): number {
    return this.#current;
  }

  choose(bitrate: number): void {
    this.#top = bitrate;
    this.#current = bitrate;
    this.#congestedTicks = 0;
    this.#goodTicks = 0;
  }

  /** Gives whether the bitrate changed. */
  adapt({ rttMs, packetLossPct }: LinkState): boolean {
    if (this.#top <= LOWEST) return false;
    const isCongested = packetLossPct > 8 || (rttMs ?? 0) > 380;
    const isGood = packetLossPct < 2.5 && (rttMs ?? 0) < 240;
    this.#congestedTicks = isCongested ? this.#congestedTicks + 1 : 0;
    this.#goodTicks = isGood ? this.#goodTicks + 1 : 0;

    const before = this.#current;
    if (this.#congestedTicks === TICKS_IN_A_ROW) {
      this.#congestedTicks = 0;
      this.#current = before > MIDDLE ? MIDDLE : LOWEST;
    } else if (this.#goodTicks >= TICKS_IN_A_ROW && before < this.#top) {
      this.#goodTicks = 0;
      this.#current = before < MIDDLE ? Math.min(MIDDLE, this.#top) : this.#top;
    }
    return this.#current !== before;
  }
}
