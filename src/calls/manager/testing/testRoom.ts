import type { VoiceParticipant } from '../../../../protocol/calls';
import type { CallChannel } from '../connection/peers';

type Listener = (payload: unknown) => void;
type Payload = Record<string, unknown>;

interface Letter {
  to: string;
  event: string;
  payload: unknown;
}

export type TestChannel = CallChannel & { connected: boolean };

const SERVER = 'server';

/**
 * A room with its server, in the same process. What one device says arrives there in order, and so does what the server
 * says to one device; nothing moves before the test lets it.
 */
export class TestRoom {
  readonly roomId = 'room';
  readonly #devices = new Map<string, Map<string, Set<Listener>>>();
  readonly #participants = new Map<string, Partial<VoiceParticipant>>();
  readonly #onTheirWay = new Map<string, Letter[]>();

  get participants(): Partial<VoiceParticipant>[] {
    return [...this.#participants.values()];
  }

  /** A channel for one more device. */
  connect(id: string): TestChannel {
    const listeners = new Map<string, Set<Listener>>();
    this.#devices.set(id, listeners);
    const channel = {
      id,
      connected: true,
      on: (event: string, listener: Listener) => {
        listeners.set(event, (listeners.get(event) ?? new Set()).add(listener));
      },
      off: (event: string, listener: Listener) => listeners.get(event)?.delete(listener),
      emit: (event: string, payload: unknown) => this.#put(`from ${id}`, { to: SERVER, event, payload }),
    };
    return channel as unknown as TestChannel;
  }

  /** Something the server says to one device. */
  post(to: string, event: string, payload?: unknown): void {
    this.#put(`to ${to}`, { to, event, payload });
  }

  enter(participant: Partial<VoiceParticipant> & { socketId: string }): void {
    const { socketId } = participant;
    this.#participants.set(socketId, participant);
    this.#announce();
    const peers = this.participants.filter((other) => other.socketId !== socketId);
    this.post(socketId, 'voice:existing-peers', { roomId: this.roomId, peers });
  }

  /** Moves one letter on; `choose` picks among the ways that hold some. */
  async deliver(choose: (ways: number) => number = () => 0): Promise<boolean> {
    const ways = [...this.#onTheirWay.keys()].filter((way) => this.#onTheirWay.get(way)?.length);
    const way = ways[choose(ways.length)] ?? '';
    const letter = this.#onTheirWay.get(way)?.shift();
    if (!letter) return false;
    const { to, event, payload } = letter;
    if (to === SERVER) this.#serve(way.slice('from '.length), event, (payload ?? {}) as Payload);
    else for (const listener of [...(this.#devices.get(to)?.get(event) ?? [])]) listener(payload);
    return true;
  }

  /** Until nobody has anything to say any more. */
  async settle(choose?: (ways: number) => number): Promise<void> {
    do await quiet();
    while (await this.deliver(choose));
  }

  /** Drops what is on its way and fits. */
  lose(isLost: (event: string, payload: unknown) => boolean): void {
    for (const [way, letters] of this.#onTheirWay) {
      const kept = letters.filter(({ event, payload }) => !isLost(event, payload));
      this.#onTheirWay.set(way, kept);
    }
  }

  #put(way: string, letter: Letter): void {
    this.#onTheirWay.set(way, [...(this.#onTheirWay.get(way) ?? []), letter]);
    this.onLetter();
  }

  /** For those who want everything to arrive by itself. */
  onLetter(): void {}

  #serve(from: string, event: string, { roomId: _, user, ...payload }: Payload): void {
    const participant = this.#participants.get(from);
    if (event === 'voice:join') {
      this.enter({ ...payload, socketId: from, userId: (user as { id: string }).id });
    } else if (event === 'voice:signal') {
      this.post(String(payload.to), event, { from, signal: payload.signal });
    } else if (event === 'voice:update-state' && participant) {
      this.#participants.set(from, { ...participant, ...payload });
      this.#announce();
    } else if (event === 'voice:leave' && participant) {
      this.#participants.delete(from);
      this.#announce();
    }
  }

  #announce(): void {
    const { roomId, participants } = this;
    for (const id of this.#devices.keys()) this.post(id, 'voice:room-state', { roomId, participants });
  }
}

/** Everything that was begun without a signal comes to its end. */
export async function quiet(): Promise<void> {
  await new Promise((resolve) => setImmediate(resolve));
}

/** A room whose letters arrive at once. */
export function openLiveRoom(): TestRoom {
  const room = new TestRoom();
  room.onLetter = () => queueMicrotask(() => void room.deliver());
  return room;
}
