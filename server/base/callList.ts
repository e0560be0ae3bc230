import type { CallReport } from '../../protocol/calls';
import type { ClientSocket } from './events';

/** One device in a call. */
export interface Seat {
  callId: string;
  userId: string;
  socket: ClientSocket;
  report: CallReport;
}

/** Who is in a call, in the order of joining. Nothing of it is stored: after a restart the clients join again. */
export class CallList {
  readonly #seats = new Map<string, Seat>();

  enter(seat: Seat): void {
    this.#seats.set(seat.socket.id, seat);
  }

  leave({ socket }: Seat): void {
    this.#seats.delete(socket.id);
  }

  /** A connection is in one call at most. */
  find(socketId: string): Seat | undefined {
    return this.#seats.get(socketId);
  }

  in(callId: string): Seat[] {
    return [...this.#seats.values()].filter((seat) => seat.callId === callId);
  }
}
