import type { ServerResponse } from 'node:http';
import type { Socket } from 'socket.io';
import { WebSocket } from 'ws';
import { countValues, isTooComplex } from './json';

type Connection = Socket['conn'];

/** Far more than any event holds. Packets are parsed before the token is known, and nothing else runs meanwhile. */
const MAX_PACKET_VALUES = 10_000;
/** More than any honest device leaves unread before its silence ends the connection. */
const MAX_UNSENT = 32 * 1024 * 1024;
/** Of one answer, beyond what the system has taken already. */
const MAX_UNREAD_ANSWER = 64 * 1024;
/** Not for so long that a device's answers to pings are missed. */
export const MAX_PAUSE_MS = 2000;
/** They announce binary parts, and keep all that has come until the last of them. No event here has any. */
const BINARY_PACKET = /^[56]/;
/** Carries the token, and comes once for each connection. */
const CONNECT_PACKET = /^0/;
/** A polling device sends what it has saved up in one request, such as the signals for everybody in a large call. */
const MAX_PACKETS_AT_ONCE = 5000;
const MAX_VALUES_AT_ONCE = 10 * MAX_PACKETS_AT_ONCE;
/** Nothing else runs until these are read. */
const MAX_PACKETS_IN_A_ROW = 50;
const PACKET_END = '\x1e';

interface Packet {
  type: string;
}
/** As the event channel leaves it. */
interface Polling {
  parser: { decodePacket(packet: string): Packet; decodePayload(payload: string): Packet[] };
  /** The answer to a request that brings packets. */
  dataRes: ServerResponse;
  onPacket(packet: Packet): void;
  onClose(): void;
}

/**
 * Cuts connections that cost more than they may, and no others. For most of it nobody has to sign in. `takeTurn` does work
 * once the others have had their turn, and is false for whoever may not wait for that.
 */
export function limitConnection(
  connection: Connection,
  takeTurn: (work: () => void) => boolean,
  maxUnsent = MAX_UNSENT,
): void {
  cutOnCostlyPacket(connection);
  readInTurns(connection, takeTurn);
  dropUnreadAnswers(connection);
  cutWhenNobodyReads(connection, maxUnsent);
  // On a busy machine it is the server that is late: the answer lies behind packets that it hasn't handled yet.
  connection.on('packet', ({ type }: { type: string }) => type === 'message' && answerPing(connection));
}

function cutOnCostlyPacket(connection: Connection): void {
  let hasConnected = false;
  connection.on('packet', ({ data }: { data?: unknown }) => {
    if (data === undefined) return;
    const isText = typeof data === 'string' && !BINARY_PACKET.test(data);
    const isConnect = isText && CONNECT_PACKET.test(data);
    if (isText && !(isConnect && hasConnected) && !isTooComplex(data, MAX_PACKET_VALUES)) {
      hasConnected ||= isConnect;
      return;
    }
    // The parser listens there, and would still get this packet.
    connection.removeAllListeners('data');
    cut(connection);
  });
}

/**
 * Others have their turn between the packets of one request, which is answered once all are read. Until then a device
 * neither sends more nor changes to a WebSocket, so its packets stay in order. One that does so all the same is cut.
 */
function readInTurns(connection: Connection, takeTurn: (work: () => void) => boolean): void {
  const polling = connection.transport as unknown as Polling;
  const { parser } = polling;
  let waiting: string[] = [];
  connection.once('close', () => {
    waiting = [];
  });
  connection.once('upgrade', () => waiting.length > 0 && cut(connection));
  const readSome = () => waiting.splice(0, MAX_PACKETS_IN_A_ROW).map((packet) => parser.decodePacket(packet));

  const decodePayload = (payload: string) => {
    // Counted before they are taken apart, which already takes long for many.
    const packets = payload.split(PACKET_END, MAX_PACKETS_AT_ONCE + 1);
    let valuesLeft = MAX_VALUES_AT_ONCE;
    for (const packet of packets) if (valuesLeft >= 0) valuesLeft -= countValues(packet, valuesLeft);
    const isTooMuch = packets.length > MAX_PACKETS_AT_ONCE || valuesLeft < 0;
    if (isTooMuch || waiting.length > 0) return [{ type: 'error' }];
    waiting = packets;
    const first = readSome();
    return waiting.length === 0 || readRest(polling.dataRes) ? first : [{ type: 'error' }];
  };
  polling.parser = { ...parser, decodePayload };

  function readRest(answer: ServerResponse): boolean {
    const end = answer.end.bind(answer);
    const goOn = () => {
      for (const packet of readSome()) {
        if (packet.type === 'close') polling.onClose();
        else polling.onPacket(packet);
      }
      if (waiting.length > 0 && takeTurn(goOn)) return;
      if (waiting.length > 0) cut(connection);
      end('ok');
    };
    if (!takeTurn(goOn)) return false;
    answer.end = () => answer;
    // The event channel does the same where a request breaks off before all of it has arrived.
    answer.once('close', () => answer.writableEnded || cut(connection));
    return true;
  }
}

/** A device may answer pings and read nothing else: whatever it is sent then stays in this process. */
function cutWhenNobodyReads(connection: Connection, maxUnsent: number): void {
  let waiting = 0;
  let onItsWay = 0;
  connection.on('packetCreate', ({ data }: { data?: unknown }) => {
    if (connection.transport.writable) onItsWay = 0;
    waiting += typeof data === 'string' ? data.length : 0;
    if (waiting + onItsWay > maxUnsent) cut(connection);
  });
  // The transport takes the next packets only when the ones before them have left.
  connection.on('flush', () => {
    onItsWay = waiting;
    waiting = 0;
  });
}

/**
 * A polling device that asks again, or leaves, has read the answer before or never will. Those that it leaves behind
 * would stay in this process.
 */
function dropUnreadAnswers(connection: Connection): void {
  const polling = connection.transport as unknown as { res?: ServerResponse };
  let answer: ServerResponse | undefined;
  const drop = () => {
    const socket = answer?.writableEnded ? answer.socket : null;
    if (socket && socket.writableLength > MAX_UNREAD_ANSWER) socket.destroy();
  };
  // Before what waits is sent: the transport forgets the answer with that.
  connection.transport.prependListener('ready', () => {
    drop();
    answer = polling.res;
  });
  connection.on('close', drop);
}

/** What comes meanwhile stays with the sender. */
export function stopReading(connection: Connection, ms: number): void {
  const socket = socketOf(connection);
  if (ms <= 0 || !socket) return;
  socket.pause();
  setTimeout(() => socket.resume(), Math.min(ms, MAX_PAUSE_MS)).unref();
}

/** When something last came over each connection itself. */
const heardAt = new WeakMap<Connection, number>();

/** Whatever arrives over a connection counts as the answer to its ping. */
export function answerPing(connection: Connection): void {
  heardAt.set(connection, Date.now());
  keepAlive(connection);
}

/**
 * Something came from a device, but not over these connections of its event channel, the newest last. One that has said
 * nothing since the newest was opened may have been replaced by it, and must answer by itself.
 */
export function keepOthers(sockets: Pick<Socket, 'conn' | 'handshake'>[]): void {
  const newest = sockets.at(-1);
  for (const { conn } of sockets) {
    if (conn === newest?.conn || Number(heardAt.get(conn)) > Number(newest?.handshake.issued)) keepAlive(conn);
  }
}

function keepAlive(connection: Connection): void {
  const heartbeat = connection as unknown as { pingTimeoutTimer: unknown; onPacket(packet: { type: 'pong' }): void };
  if (heartbeat.pingTimeoutTimer) heartbeat.onPacket({ type: 'pong' });
}

/** Without a closing handshake, which would wait behind everything that the device doesn't read. */
function cut(connection: Connection): void {
  // A device that polls has no socket of its own: a proxy may share one among many people.
  socketOf(connection)?.terminate();
  connection.close(true);
}

/** Not that of its first request, which was another one if the device began with polling. */
function socketOf({ transport }: Connection): WebSocket | null {
  const { socket } = transport as { socket?: unknown };
  return socket instanceof WebSocket ? socket : null;
}
