import type { Server as HttpServer, IncomingMessage } from 'node:http';
import { type DefaultEventsMap, type Socket, Server as SocketServer } from 'socket.io';
import { type ServerOptions, WebSocketServer } from 'ws';
import type { EventsFromClient, EventsToClient } from '../../protocol/events';
import { MAX_MESSAGE_TEXT } from '../../protocol/limits';
import { limitConnection, stopReading } from './connectionLimits';
import type { Caller } from './context';
import type { Database } from './database';
import { Fields } from './fields';
import { runGuarded } from './guarded';
import { OpenCounts } from './openCounts';
import { networkOf } from './rateLimiter';
import { Refusal, refusalOf } from './refusal';
import { findCaller } from './sessions';
import { Turns } from './turns';

/** Of one person. Each may leave much unread. */
const MAX_CONNECTIONS = 32;
/** From one address. A device signs in at once. */
const MAX_NOT_SIGNED_IN = 200;

interface SocketData {
  caller: Caller;
  ended?: boolean;
}
export type ClientSocket = Socket<EventsFromClient, EventsToClient, DefaultEventsMap, SocketData>;
type Payload<Event extends keyof EventsToClient> = Parameters<EventsToClient[Event]>;
type Answer = object | undefined;

/** Reads one message of each connection at a time, although many may have arrived together. */
class PatientWebSocketServer extends WebSocketServer {
  constructor(options: ServerOptions) {
    super({ ...options, allowSynchronousEvents: false });
  }
}

/** The event channel: events go to people, that is to all their devices. */
export class Events {
  readonly #sockets: SocketServer<EventsFromClient, EventsToClient, DefaultEventsMap, SocketData>;
  readonly #database: Database;
  readonly #turns = new Turns();
  readonly #notSignedIn = new OpenCounts();
  readonly #endOfWait = new WeakMap<ClientSocket['conn'], () => void>();

  constructor(http: HttpServer, database: Database, maxUnsent?: number) {
    this.#database = database;
    this.#sockets = new SocketServer(http, {
      serveClient: false,
      cors: { origin: '*' },
      // Far above the longest message, so that a longer one gets an answer instead of a cut connection.
      // No higher: this much is parsed before the token is known.
      maxHttpBufferSize: 16 * MAX_MESSAGE_TEXT,
      pingInterval: 5000,
      pingTimeout: 8000,
      wsEngine: PatientWebSocketServer,
      allowRequest: (request, decide) => decide(null, this.#notSignedIn.of(addressOf(request)) < MAX_NOT_SIGNED_IN),
    });
    this.#sockets.engine.on('connection', (connection: ClientSocket['conn']) => {
      connection.on('packet', ({ data }: { data?: unknown }) =>
        this.#turns.begin(typeof data === 'string' ? data.length : 0),
      );
      limitConnection(connection, maxUnsent);
      this.#endOfWait.set(connection, this.#notSignedIn.open(addressOf(connection.request)));
      connection.once('close', () => this.#stopWaiting(connection));
    });
    this.#sockets.use((socket, next) => {
      try {
        const caller = findCaller(database, socket.handshake.auth.token);
        if (!caller) return next(new Error('Unauthorized'));
        if (this.#connectionsOf(caller.id) >= MAX_CONNECTIONS) return socket.conn.close();
        socket.data.caller = caller;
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
    });
  }

  #stopWaiting(connection: ClientSocket['conn']): void {
    this.#endOfWait.get(connection)?.();
    this.#endOfWait.delete(connection);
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
    if (rooms.length === 0) return;
    const except = caller ? [sessionRoom(caller.session)] : [];
    this.#database.afterCommit(() =>
      this.#sockets
        .to(rooms)
        .except(except)
        .emit(event, ...payload),
    );
  }

  /** For events that look different to each person. */
  sendEach<Event extends keyof EventsToClient>(
    people: string[],
    event: Event,
    payloadFor: (userId: string) => Payload<Event>,
  ): void {
    for (const userId of people) {
      if (this.isOnline(userId)) this.send([userId], event, ...payloadFor(userId));
    }
  }

  isOnline(userId: string): boolean {
    return this.#connectionsOf(userId) > 0;
  }

  #connectionsOf(userId: string): number {
    return this.#sockets.of('/').adapter.rooms.get(personRoom(userId))?.size ?? 0;
  }

  onConnection(listener: (socket: ClientSocket, caller: Caller) => void): void {
    this.#sockets.on('connection', (socket) => runGuarded('connection', () => listener(socket, socket.data.caller)));
  }

  onDisconnect(listener: (socket: ClientSocket, caller: Caller) => void): void {
    this.onConnection((socket, caller) => {
      socket.on('disconnect', () => runGuarded('disconnect', () => listener(socket, caller)));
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
        const isTaken = this.#turns.take(caller.id, () => {
          if (socket.connected && !socket.data.ended) {
            answerWith(() => handler(caller, new Fields(received[0]), socket));
          }
        });
        if (!isTaken) answerWith(refuseFlood);
        stopReading(socket.conn, this.#turns.restOf(caller.id));
      };
      socket.on(event, listener as never);
    });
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
  throw new Refusal(429, 'Слишком много действий сразу. Подождите немного.');
}

const addressOf = ({ socket }: IncomingMessage) => networkOf(socket.remoteAddress ?? '');
const personRoom = (userId: string) => `person:${userId}`;
const sessionRoom = (session: string) => `session:${session}`;
