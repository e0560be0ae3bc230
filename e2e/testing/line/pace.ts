import { Transform } from 'node:stream';
import { setTimeout as pause } from 'node:timers/promises';

export interface Pace {
  /** Each way. */
  delayMs: number;
  /** At most this much comes on top, so that what starts later may arrive first. */
  jitterMs: number;
  /** Mbit/s each way, for all connections together. */
  bandwidth: number;
}

/** Small enough that the other connections get their turn in between. */
const PIECE_BYTES = 8000;

/** One direction of a line. Returns the streams that take one connection's bytes over it, in their order. */
export function createDirection(pace: Pace): () => Transform {
  let busyUntil = 0;

  /** How long it takes until this many bytes have left. */
  function occupy(bytes: number): number {
    const now = Date.now();
    busyUntil = Math.max(busyUntil, now) + bytes / (pace.bandwidth * 125);
    return busyUntil - now;
  }

  const travel = (leavingMs = 0) => pause(leavingMs + pace.delayMs + pace.jitterMs * Math.random());

  return () => {
    let lastArrival: Promise<unknown> | undefined;
    return new Transform({
      async transform(bytes: Buffer, _encoding, next) {
        for (let start = 0; start < bytes.length; start += PIECE_BYTES) {
          const piece = bytes.subarray(start, start + PIECE_BYTES);
          const leavingMs = occupy(piece.length);
          lastArrival = Promise.all([lastArrival, travel(leavingMs)]).then(() => this.push(piece));
          if (leavingMs > 0) await pause(leavingMs);
        }
        next();
      },
      async flush(done) {
        // A message without a body still has a head, which takes as long.
        await (lastArrival ?? travel());
        done();
      },
    });
  };
}
