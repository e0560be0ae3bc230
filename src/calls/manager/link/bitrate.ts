import type { LinkState } from './statistics';

const MIDDLE = 64_000;
const LOWEST = 42_000;
/** One bad moment says nothing yet. */
const TICKS_IN_A_ROW = 2;
/** Congestion that comes later than two minutes after a climb has another cause. */
const PROVEN_TICKS = 48;

/**
 * Gives way on a crowded link, and climbs back to what was chosen when it is free again. A link that is simply too narrow
 * looks free as well, until the next climb: after each one that ended in congestion, it waits twice as long.
 */
export class BitrateLadder {
  #top: number;
  #current: number;
  #congestedTicks = 0;
  #goodTicks = 0;
  #ticksSinceStep = 0;
  #ticksBeforeClimb = TICKS_IN_A_ROW;
  #hasClimbed = false;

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
    this.#forgetClimbs();
  }

  /** Gives whether the bitrate changed. */
  adapt({ rttMs, packetLossPct }: LinkState): boolean {
    if (this.#top <= LOWEST) return false;
    const isCongested = packetLossPct > 8 || (rttMs ?? 0) > 380;
    const isGood = packetLossPct < 2.5 && (rttMs ?? 0) < 240;
    this.#congestedTicks = isCongested ? this.#congestedTicks + 1 : 0;
    this.#goodTicks = isGood ? this.#goodTicks + 1 : 0;
    this.#ticksSinceStep += 1;

    const before = this.#current;
    if (this.#congestedTicks === TICKS_IN_A_ROW) {
      this.#congestedTicks = 0;
      this.#current = before > MIDDLE ? MIDDLE : LOWEST;
      if (this.#hasClimbed) this.#ticksBeforeClimb *= 2;
      this.#hasClimbed = false;
    } else if (before === this.#top) {
      if (this.#ticksSinceStep >= PROVEN_TICKS) this.#forgetClimbs();
    } else if (this.#goodTicks >= TICKS_IN_A_ROW && this.#ticksSinceStep >= this.#ticksBeforeClimb) {
      this.#goodTicks = 0;
      this.#current = before < MIDDLE ? Math.min(MIDDLE, this.#top) : this.#top;
      this.#hasClimbed = true;
    }
    if (this.#current !== before) this.#ticksSinceStep = 0;
    return this.#current !== before;
  }

  #forgetClimbs(): void {
    this.#ticksBeforeClimb = TICKS_IN_A_ROW;
    this.#hasClimbed = false;
  }
}
