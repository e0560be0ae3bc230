import type { Socket } from 'socket.io';
import { WebSocket } from 'ws';
import { isTooComplex } from './json';

type Connection = Socket['conn'];

/** Far more than any event holds. Packets are parsed before the token is known, and nothing else runs meanwhile. */
const MAX_PACKET_VALUES = 10_000;
/** More than any honest device leaves unread before its silence ends the connection. */
const MAX_UNSENT = 32 * 1024 * 1024;
const MAX_PAUSE_MS = 2000;
/** They announce binary parts, and keep all that has come until the last of them. No event here has any. */
const BINARY_PACKET = /^[56]/;

/** Cuts connections that cost more than they may. For most of it nobody has to sign in. */
export function limitConnection(connection: Connection, maxUnsent = MAX_UNSENT): void {
  cutOnCostlyPacket(connection);
  cutWhenNobodyReads(connection, maxUnsent);
}

function cutOnCostlyPacket(connection: Connection): void {
  connection.on('packet', ({ data }: { data?: unknown }) => {
    if (data === undefined) return;
    if (typeof data === 'string' && !BINARY_PACKET.test(data) && !isTooComplex(data, MAX_PACKET_VALUES)) return;
    // The parser listens there, and would still get this packet.
    connection.removeAllListeners('data');
    cut(connection);
  });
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

/** What comes meanwhile stays with the sender. Not for so long that its answers to pings are missed. */
export function stopReading({ transport }: Connection, ms: number): void {
  const { socket } = transport as { socket?: WebSocket };
  if (ms <= 0 || !(socket instanceof WebSocket)) return;
  socket.pause();
  setTimeout(() => socket.resume(), Math.min(ms, MAX_PAUSE_MS)).unref();
}

/** A goodbye would wait behind all that is unsent, for somebody who doesn't read it. */
function cut(connection: Connection): void {
  connection.request.socket.destroy();
  connection.close(true);
}
