/** How much of the time one person's events may take, once the allowance is used up. */
const SHARE = 1 / 8;
/** Far more than anybody's usual events take together. */
const ALLOWANCE_MS = 500;
const MAX_WAITING = 64;

interface Turn {
  /** When the time taken so far is paid off, at the person's share. */
  paidAt: number;
  waiting: (() => void)[];
}

/** One thread answers everybody: whoever's events take long waits between them, so that the others get their turn. */
export class Turns {
  /** Of everybody who was here since the start: coming back with a new connection pays nothing off. */
  readonly #people = new Map<string, Turn>();
  /** Since when all time has gone into the event at hand. */
  #begunAt = 0;

  /** Some event has arrived, and is about to be parsed. */
  begin(): void {
    this.#begunAt = performance.now();
  }

  /** Does the work now, or later if this person has taken much time already. False if too much waits for that. */
  take(userId: string, work: () => void): boolean {
    const turn = this.#people.get(userId) ?? { paidAt: 0, waiting: [] };
    this.#people.set(userId, turn);
    this.#charge(turn);
    if (turn.waiting.length >= MAX_WAITING) return false;
    if (turn.waiting.length === 0 && waitingTime(turn) <= 0) {
      work();
      this.#charge(turn);
      return true;
    }
    turn.waiting.push(work);
    if (turn.waiting.length === 1) this.#continueLater(turn);
    return true;
  }

  /** How long this person should send nothing. */
  restOf(userId: string): number {
    const turn = this.#people.get(userId);
    return turn ? Math.max(0, waitingTime(turn)) : 0;
  }

  #continueLater(turn: Turn): void {
    const next = () => {
      this.begin();
      turn.waiting[0]?.();
      turn.waiting.shift();
      this.#charge(turn);
      if (turn.waiting.length > 0) this.#continueLater(turn);
    };
    setTimeout(next, waitingTime(turn)).unref();
  }

  #charge(turn: Turn): void {
    const now = performance.now();
    turn.paidAt = Math.max(turn.paidAt, this.#begunAt) + (now - this.#begunAt) / SHARE;
    this.#begunAt = now;
  }
}

const waitingTime = ({ paidAt }: Turn) => paidAt - performance.now() - ALLOWANCE_MS / SHARE;
