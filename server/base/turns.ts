import { UsedTime } from './usedTime';

interface Queue {
  works: { work: () => void; size: number }[];
  size: number;
}

interface Turn {
  time: UsedTime;
  /** Has just worked, and lets the others go first. */
  isPausing: boolean;
  /** By device, the next one first. */
  waiting: Map<string, Queue>;
}

/** One thread answers everybody: whoever's work takes long waits between it, so that the others get their turn. */
export class Turns {
  readonly #allowanceMs: number;
  readonly #maxWaitingSize: number;
  /** Kept after a disconnect too: a new connection must not bring a new allowance. */
  readonly #people = new Map<string, Turn>();

  constructor(allowanceMs: number, maxWaitingSize: number) {
    this.#allowanceMs = allowanceMs;
    this.#maxWaitingSize = maxWaitingSize;
  }

  /** Nothing of this person waits, and nothing has to. */
  isFree(userId: string): boolean {
    const turn = this.#people.get(userId);
    return !turn?.isPausing && !turn?.waiting.size && this.restOf(userId) === 0;
  }

  /** How long this person should send nothing. */
  restOf(userId: string): number {
    return this.#people.get(userId)?.time.restMs() ?? 0;
  }

  /** For work outside of the queue: it has taken all the time since this moment. */
  charge(userId: string, begunAt: number): void {
    this.#turnOf(userId).time.add(begunAt);
  }

  /** Until everybody else who has sent something had a turn: many things may arrive at once. */
  pause(userId: string): void {
    const turn = this.#turnOf(userId);
    turn.isPausing = true;
    setImmediate(() => {
      turn.isPausing = false;
    });
  }

  /**
   * The work begins in its turn, one after the other for each person, whose devices take turns too: one of them may be
   * stolen. False if too much waits already.
   */
  enqueue(userId: string, work: () => void, size = 1, device = ''): boolean {
    const turn = this.#turnOf(userId);
    const queue = turn.waiting.get(device) ?? { works: [], size: 0 };
    if (queue.size + size > this.#maxWaitingSize) return false;
    const isFirst = turn.waiting.size === 0;
    queue.works.push({ work, size });
    queue.size += size;
    turn.waiting.set(device, queue);
    if (isFirst) beginNext(turn, 0);
    return true;
  }

  #turnOf(userId: string): Turn {
    const known = this.#people.get(userId);
    if (known) return known;
    const turn = { time: new UsedTime(this.#allowanceMs), isPausing: false, waiting: new Map() };
    this.#people.set(userId, turn);
    return turn;
  }
}

/** Pauses for as long as the last work took: new connections are only accepted in between, one at a time. */
function beginNext(turn: Turn, pauseMs: number): void {
  const { time, waiting } = turn;
  const restMs = Math.max(time.restMs(), pauseMs);
  if (restMs >= 1) {
    setTimeout(beginNext, restMs, turn, 0).unref();
    return;
  }
  const [next] = waiting;
  if (!next) return;
  const [device, queue] = next;
  let begunAt = 0;
  setImmediate(() => {
    begunAt = performance.now();
    queue.works[0]?.work();
  });
  // Between the two only the promises of the work run, and in them its answer is made.
  setImmediate(() => {
    time.add(begunAt);
    queue.size -= queue.works.shift()?.size ?? 0;
    waiting.delete(device);
    if (queue.works.length > 0) waiting.set(device, queue);
    if (waiting.size > 0) beginNext(turn, performance.now() - begunAt);
  });
}
