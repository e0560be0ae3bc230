/** Something from the server that told its time. The other times are of the local clock. */
export interface TimeReading {
  serverNowMs: number;
  receivedAtMs: number;
  /** Absent where nobody asked. */
  askedAtMs?: number;
}

/**
 * What is known of the server's clock minus the local one. A message tells the least that it can be, too little by the
 * time it took. An answer also tells the most, by when it was asked for.
 */
export interface ServerClock {
  offsetMs: number;
  least: Bound | null;
  most: Bound | null;
}

interface Bound {
  offsetMs: number;
  /** Local time: clocks drift apart, so an old bound counts for less. */
  atMs: number;
}

export const UNKNOWN_CLOCK: ServerClock = { offsetMs: 0, least: null, most: null };

/** Quartz clocks do no worse. */
const DRIFT_SHARE = 50e-6;
/** The way here takes about half of the way there and back, but a question held up on its way says nothing of it. */
const LONGEST_WAY_MS = 150;
const DOUBTFUL_MS = 750;
/** Bounds may cross by this much: both clocks tell whole milliseconds, and systems correct theirs in small steps. */
const SLACK_MS = 50;

/** Only a message that came faster than the ones before changes anything, so one that was held up does no harm. */
export function readClock({ least, most }: ServerClock, reading: TimeReading): ServerClock {
  const { serverNowMs, receivedAtMs, askedAtMs } = reading;
  const drift = (bound: Bound) => Math.abs(receivedAtMs - bound.atMs) * DRIFT_SHARE;
  const newLeast = { offsetMs: serverNowMs - receivedAtMs, atMs: receivedAtMs };
  const newMost = askedAtMs === undefined ? null : { offsetMs: serverNowMs - askedAtMs, atMs: receivedAtMs };

  const bestLeast = least && least.offsetMs - drift(least) > newLeast.offsetMs ? least : newLeast;
  const bestMost = most && (!newMost || most.offsetMs + drift(most) < newMost.offsetMs) ? most : newMost;
  const isContradiction = bestMost !== null && bestLeast.offsetMs > bestMost.offsetMs + SLACK_MS;
  // Then the local clock has been set anew, and what was known before holds no more.
  return isContradiction ? withOffset(newLeast, newMost) : withOffset(bestLeast, bestMost);
}

function withOffset(least: Bound, most: Bound | null): ServerClock {
  const way = most ? Math.min(Math.max(0, most.offsetMs - least.offsetMs) / 2, LONGEST_WAY_MS) : 0;
  return { offsetMs: least.offsetMs + way, least, most };
}

/** A message that says so much less was held up, or the local clock has been set forward: only an answer can tell. */
export function isDoubtful({ least }: ServerClock, { serverNowMs, receivedAtMs }: TimeReading): boolean {
  return least !== null && least.offsetMs - (serverNowMs - receivedAtMs) > DOUBTFUL_MS;
}
