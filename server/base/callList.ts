import type { CallReport, CallState, VoiceParticipant } from '../../protocol/calls';
import type { Caller } from './context';
import type { ClientSocket } from './events';

/** One device in a call. */
export interface Seat {
  callId: string;
  userId: string;
  socket: ClientSocket;
  report: CallReport;
}

/** What a call belongs to decides who may join it and who hears of it. */
export interface CallKind {
  /** Throws a refusal for who may not join. */
  requireAccess(callId: string, caller: Caller): void;
  /** Sends "voice:room-state", after every change. */
  announce(state: CallState): void;
  /** Somebody has joined, left, or changed being muted or deafened. Not for speaking, which changes all the time. */
  onSeatsChanged?(callId: string): void;
}

/** Who is in a call, in the order of joining. Nothing of it is stored: after a restart the clients join again. */
export class CallList {
  /** The voice bot of each call that has one. It has no connection, and so no seat. */
  readonly bots = new Map<string, VoiceParticipant>();
  readonly #seats = new Map<string, Seat>();
  readonly #kinds = new Map<string, CallKind>();

  /** For the calls whose ids begin with this prefix, which ends in a colon. */
  registerKind(prefix: string, kind: CallKind): void {
    this.#kinds.set(prefix, kind);
  }

  /** None for the call of a room. */
  kindOf(callId: string): CallKind | undefined {
    return this.#kinds.get(callId.slice(0, callId.indexOf(':') + 1));
  }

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

  /** The calls that somebody is in. */
  ids(): string[] {
    return [...new Set([...this.#seats.values()].map((seat) => seat.callId))];
  }

  in(callId: string): Seat[] {
    return [...this.#seats.values()].filter((seat) => seat.callId === callId);
  }
}
