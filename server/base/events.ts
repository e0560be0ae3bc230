import type { Server as HttpServer } from 'node:http';
import { type DefaultEventsMap, type Socket, Server as SocketServer } from 'socket.io';
import { type ServerOptions, WebSocketServer } from 'ws';
import type { EventsFromClient, EventsToClient } from '../../protocol/events';
import { MAX_MESSAGE_TEXT } from '../../protocol/limits';
import { limitArrivingPackets } from './arrivingPackets';
import { keepOthers, limitConnection, stopReading } from './connectionLimits';
import type { Caller } from './context';
import type { Database } from './database';
import { Fields } from './fields';
import { runGuarded } from './guarded';
import { OpenCounts } from './openCounts';
import { refusalOf, tooManyAtOnce } from './refusal';
import type { SentBytes } from './sentBytes';
import { findCaller } from './sessions';
import { addressOf } from './shares';
import { Turns } from './turns';

/** Far more than anybody's usual events take together. They run without a pause, so nobody else has a turn meanwhile. */
const ALLOWANCE_MS = 500;
/** In characters: hundreds of small events may wait, as those of a call do, but no mountain of long ones. */
const MAX_WAITING_SIZE = 8 * 1024 * 1024;
/** What even an empty event takes in memory. */
const EVENT_SIZE = 1024;
/** What only devices read, such as the hundreds of signals at the start of a large call. */
const UNSEEN: (keyof EventsToClient)[] = ['voice:signal'];

/** Silence ends it earlier. */
const LONGEST_REQUEST_MS = 60 * 60_000;

/** Of one person. Each may leave much unread. */
const MAX_CONNECTIONS = 32;
/** From one address. A device signs in at once: whoever has waited longest gives way. */
const MAX_NOT_SIGNED_IN = 200;

interface SocketData {
  caller: Caller;
  ended?: boolean;
}
/** It can't send anything by itself: `sendTo` counts what others get. */
export type ClientSocket = Socket<EventsFromClient, Record<never, never>, DefaultEventsMap, SocketData>;
type Payload<Event extends keyof EventsToClient> = Parameters<EventsToClient[Event]>;
type Answer = object | undefined;

/** How connections are read and closed. */
const READING = {
  // One message of each connection at a time, although many may have arrived together.
  allowSynchronousEvents: false,
  // One that was closed here still takes in what its device sends, and counts nowhere any more.
  closeTimeout: 2000,
  // Each takes memory until the last one is here. Browsers cut the longest messages into some ten.
  maxFragments: 128,
};

class PatientWebSocketServer extends WebSocketServer {
  constructor(options: ServerOptions) {
    super({ ...options, ...READING });
  }
}

/** The event channel: events go to people, that is to all their devices. */
export class Events {
  readonly #sockets: SocketServer<EventsFromClient, EventsToClient, DefaultEventsMap, SocketData>;
  readonly #database: Database;
  readonly #sentBytes: SentBytes;
  readonly #turns = new Turns(ALLOWANCE_MS, MAX_WAITING_SIZE);
  /** For reading what polling devices have saved up, before those of the events in it. */
  readonly #readingTurns = new Turns(ALLOWANCE_MS, 2 * MAX_CONNECTIONS);
  readonly #notSignedIn = new OpenCounts();
  /** Who sits at the connections that have signed in. */
  readonly #people = new WeakMap<ClientSocket['conn'], string>();
  /** The connections that haven't. */
  readonly #waiting = new Map<ClientSocket['conn'], () => void>();

  constructor(http: HttpServer, database: Database, sentBytes: SentBytes, maxUnsent?: number) {
    this.#database = database;
    this.#sentBytes = sentBytes;
    this.#sockets = new SocketServer(http, {
      serveClient: false,
      cors: { origin: '*' },
      // Far above the longest message, so that a longer one gets an answer instead of a cut connection.
      // No higher: this much is parsed before the token is known.
      maxHttpBufferSize: 16 * MAX_MESSAGE_TEXT,
      pingInterval: 5000,
      pingTimeout: 8000,
      wsEngine: PatientWebSocketServer,
      // What a polling device has saved up may take minutes on a slow line, and would be sent again and again.
      httpRequestBodyTimeout: LONGEST_REQUEST_MS,
    });
    limitArrivingPackets(http, this.#sockets, this.#turns, (connection) => this.#people.get(connection));
    this.#sockets.engine.on('connection', (connection: ClientSocket['conn']) => {
      const takeReadingTurn = (work: () => void) => {
        // Before signing in, a device has nothing to send but its token.
        const person = this.#people.get(connection);
        return person !== undefined && this.#readingTurns.enqueue(person, work);
      };
      limitConnection(connection, takeReadingTurn, maxUnsent);
      const address = addressOf(connection.request);
      if (this.#notSignedIn.of(address) >= MAX_NOT_SIGNED_IN) {
        const oldest = [...this.#waiting.keys()].find(({ request }) => addressOf(request) === address);
        oldest?.close(true);
      }
      this.#waiting.set(connection, this.#notSignedIn.open(address));
      connection.once('close', () => this.#stopWaiting(connection));
    });
    this.#sockets.use((socket, next) => {
      try {
        const caller = findCaller(database, socket.handshake.auth.token);
        if (!caller) return next(new Error('Unauthorized'));
        if (this.#connectionsOf(caller.id) >= MAX_CONNECTIONS) return socket.conn.close();
        socket.data.caller = caller;
        this.#people.set(socket.conn, caller.id);
        this.#stopWaiting(socket.conn);
      } catch (error) {
        console.error('handshake:', error);
        // A refused client would stay away; after a broken connection it tries again.
        return socket.conn.close();
      }
      next();
    });
    // One for each event that the abilities listen to.
    this.#sockets.of('/').setMaxListeners(0);
    this.onConnection((socket, caller) => {
      socket.join([personRoom(caller.id), sessionRoom(caller.session)]);
      // A device may say goodbye and stay: a connection that nobody counts.
      socket.once('disconnect', () => socket.conn.close(true));
    });
  }

  #stopWaiting(connection: ClientSocket['conn']): void {
    this.#waiting.get(connection)?.();
    this.#waiting.delete(connection);
  }

  /** Is sent once the changes it reports are stored. */
  send<Event extends keyof EventsToClient>(people: string[], event: Event, ...payload: Payload<Event>): void {
    this.sendExcept(undefined, people, event, ...payload);
  }

  /** To everybody's devices but the one that the caller sits at. */
  sendExcept<Event extends keyof EventsToClient>(
    caller: Caller | undefined,
    people: string[],
    event: Event,
    ...payload: Payload<Event>
  ): void {
    const rooms = people.filter((userId) => this.isOnline(userId)).map(personRoom);
    const except = caller ? [sessionRoom(caller.session)] : [];
    this.#database.afterCommit(() => {
      this.#count(people, event, payload);
      this.#emit(rooms, event, payload, except);
    });
  }

  /** For events that look different to each person. */
  sendEach<Event extends keyof EventsToClient>(
    people: string[],
    event: Event,
    payloadFor: (userId: string) => Payload<Event>,
  ): void {
    const online = people.filter((userId) => this.isOnline(userId));
    const sent = online.map((userId) => ({ userId, payload: payloadFor(userId) }));
    this.#database.afterCommit(() => {
      // They differ little, and each line gets one of them.
      this.#count(people, event, sent[0]?.payload);
      for (const { userId, payload } of sent) this.#emit([personRoom(userId)], event, payload);
    });
  }

  /** To these connections alone. */
  sendTo<Event extends keyof EventsToClient>(sockets: ClientSocket[], event: Event, ...payload: Payload<Event>): void {
    const people = sockets.map((socket) => socket.data.caller.id);
    this.#database.afterCommit(() => {
      this.#count(people, event, payload);
      this.#emit(
        sockets.map((socket) => socket.id),
        event,
        payload,
      );
    });
  }

  /** People who are away count too: they will load it. */
  #count(people: string[], event: keyof EventsToClient, payload: unknown): void {
    this.#sentBytes.count(people, !UNSEEN.includes(event), () => JSON.stringify(payload ?? '').length);
  }

  #emit<Event extends keyof EventsToClient>(
    rooms: string[],
    event: Event,
    payload: Payload<Event>,
    except: string[] = [],
  ): void {
    // Without a room it would go to everybody.
    if (rooms.length === 0) return;
    this.#sockets
      .to(rooms)
      .except(except)
      .emit(event, ...payload);
  }

  isOnline(userId: string): boolean {
    return this.#connectionsOf(userId) > 0;
  }

  #connectionsOf(userId: string): number {
    return this.#sockets.of('/').adapter.rooms.get(personRoom(userId))?.size ?? 0;
  }

  /** Something came from this device by another connection: its line is alive. */
  hear(session: string): void {
    const { adapter, sockets } = this.#sockets.of('/');
    const ids = [...(adapter.rooms.get(sessionRoom(session)) ?? [])];
    keepOthers(ids.flatMap((id) => sockets.get(id) ?? []));
  }

  onConnection(listener: (socket: ClientSocket, caller: Caller) => void): void {
    this.#sockets.on('connection', (socket) => {
      const { caller } = socket.data;
      runGuarded('connection', () => this.#sentBytes.actAs(caller.id, () => listener(socket, caller)));
    });
  }

  onDisconnect(listener: (socket: ClientSocket, caller: Caller) => void): void {
    this.onConnection((socket, caller) => {
      const leave = () => this.#sentBytes.actAs(caller.id, () => listener(socket, caller));
      socket.on('disconnect', () => runGuarded('disconnect', leave));
    });
  }

  /** What the handler gives or refuses becomes the acknowledgement, if one was asked for. */
  on(event: keyof EventsFromClient, handler: (caller: Caller, payload: Fields, socket: ClientSocket) => Answer): void {
    this.onConnection((socket, caller) => {
      const listener = (...received: unknown[]) => {
        const acknowledge = received.at(-1);
        const answerWith = (work: () => Answer) => {
          const answer = answerOf(event, work);
          if (typeof acknowledge === 'function') runGuarded(event, () => acknowledge(answer));
        };
        const act = () => {
          this.#sentBytes.requireRest(caller.id);
          return this.#sentBytes.actAs(caller.id, () => handler(caller, new Fields(received[0]), socket));
        };
        const isTaken = this.#takeTurn(caller.id, received, () => {
          if (socket.connected && !socket.data.ended) answerWith(act);
        });
        if (!isTaken) answerWith(refuseFlood);
        stopReading(socket.conn, this.#turns.restOf(caller.id));
      };
      socket.on(event, listener as never);
    });
  }

  /** Now, or later if this person has just had a turn, or taken much time already. False if too much waits for that. */
  #takeTurn(userId: string, received: unknown[], work: () => void): boolean {
    const begunAt = performance.now();
    const isFree = this.#turns.isFree(userId);
    const isTaken = isFree || this.#turns.enqueue(userId, work, JSON.stringify(received).length + EVENT_SIZE);
    if (isFree) work();
    this.#turns.charge(userId, begunAt);
    if (isFree) this.#turns.pause(userId);
    return isTaken;
  }

  /**
   * Closes the connections of a sign-in that has ended, once what was sent has left. Closed this way, a device that
   * missed the reason tries again and learns it from the refusal.
   */
  disconnect(session: string): void {
    this.#database.afterCommit(() => {
      for (const socket of this.connections().filter((one) => one.data.caller.session === session)) {
        socket.data.ended = true;
        socket.conn.close();
      }
    });
  }

  /** The connections of one person, or all. */
  connections(userId?: string): ClientSocket[] {
    const all = [...this.#sockets.of('/').sockets.values()];
    return userId ? all.filter((socket) => socket.data.caller.id === userId) : all;
  }

  /** Clients take this for a broken connection and come back when the server does. */
  close(): Promise<void> {
    return this.#sockets.close();
  }
}

function answerOf(event: string, work: () => Answer): object {
  try {
    return { ok: true, ...work() };
  } catch (error) {
    const { status, message, details } = refusalOf(error);
    if (status === 500) console.error(`${event}:`, error);
    return { ok: false, error: message, ...details };
  }
}

function refuseFlood(): never {
  throw tooManyAtOnce();
}

const personRoom = (userId: string) => `person:${userId}`;
const sessionRoom = (session: string) => `session:${session}`;
