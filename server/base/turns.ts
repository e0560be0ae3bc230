import { UsedTime } from './usedTime';

/** Far more than anybody's usual events take together. They run without a pause, so nobody else has a turn meanwhile. */
const ALLOWANCE_MS = 500;
/** In characters: hundreds of small events may wait, as those of a call do, but no mountain of long ones. */
const MAX_WAITING_SIZE = 8 * 1024 * 1024;
/** What even an empty event takes in memory. */
const EVENT_SIZE = 1024;

interface Turn {
  time: UsedTime;
  waiting: { work: () => void; size: number }[];
  waitingSize: number;
}

/** One thread answers everybody: whoever's events take long waits between them, so that the others get their turn. */
export class Turns {
  /** Kept after a disconnect too: a new connection must not bring a new allowance. */
  readonly #people = new Map<string, Turn>();
  /** Since when all time has gone into the event at hand. */
  #begunAt = 0;
  #size = 0;

  /** An event of this many characters has arrived, and is about to be parsed. */
  begin(size: number): void {
    this.#begunAt = performance.now();
    this.#size = size;
  }

  /** Does the work now, or later if this person has taken much time already. False if too much waits for that. */
  take(userId: string, work: () => void): boolean {
    const turn = this.#people.get(userId) ?? { time: new UsedTime(ALLOWANCE_MS), waiting: [], waitingSize: 0 };
    this.#people.set(userId, turn);
    this.#charge(turn);
    if (turn.waiting.length === 0 && turn.time.restMs() === 0) {
      work();
      this.#charge(turn);
      return true;
    }
    const size = this.#size + EVENT_SIZE;
    if (turn.waitingSize + size > MAX_WAITING_SIZE) return false;
    turn.waiting.push({ work, size });
    turn.waitingSize += size;
    if (turn.waiting.length === 1) this.#continueLater(turn);
    return true;
  }

  /** How long this person should send nothing. */
  restOf(userId: string): number {
    return this.#people.get(userId)?.time.restMs() ?? 0;
  }

  #continueLater(turn: Turn): void {
    const next = () => {
      this.begin(0);
      const [event] = turn.waiting;
      event?.work();
      turn.waiting.shift();
      turn.waitingSize -= event?.size ?? 0;
      this.#charge(turn);
      if (turn.waiting.length > 0) this.#continueLater(turn);
    };
    setTimeout(next, turn.time.restMs()).unref();
  }

  #charge(turn: Turn): void {
    turn.time.add(this.#begunAt);
    this.#begunAt = performance.now();
  }
}
