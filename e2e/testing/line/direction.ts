import { Transform } from 'node:stream';
import { setTimeout as pause } from 'node:timers/promises';

export interface LineSettings {
  /** Each way. */
  delayMs: number;
  /** At most this much comes on top, so that what starts later may arrive first. */
  jitterMs: number;
  /** Mbit/s each way, for all connections together. */
  bandwidth: number;
  /** What a proxy on the way does to WebSockets. Some never answer one. */
  webSockets: 'pass' | 'refused' | 'unanswered';
}

/** On a narrow line, small enough that the other connections get their turn in between. */
const PIECE_BYTES = 8000;

/** One direction of a line. Returns the streams that take one connection's bytes over it, in their order. */
export function createDirection(line: LineSettings): () => Transform {
  let busyUntil = 0;

  /** How long it takes until this many bytes have left. */
  function occupy(bytes: number): number {
    const now = Date.now();
    // What stood in line while it was narrow holds up nothing afterwards.
    busyUntil = Number.isFinite(line.bandwidth) ? Math.max(busyUntil, now) + bytes / (line.bandwidth * 125) : now;
    return busyUntil - now;
  }

  const travel = (leavingMs = 0) => pause(leavingMs + line.delayMs + line.jitterMs * Math.random());

  return () => {
    let lastArrival: Promise<unknown> | undefined;
    return new Transform({
      async transform(bytes: Buffer, _encoding, next) {
        const size = Number.isFinite(line.bandwidth) ? PIECE_BYTES : bytes.length;
        for (let start = 0; start < bytes.length; start += size) {
          const piece = bytes.subarray(start, start + size);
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
