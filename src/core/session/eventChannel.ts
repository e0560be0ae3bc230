import type { io, Manager, ManagerOptions } from 'socket.io-client';
import type { ServerAccess } from '../server/serverAccess';
import type { EventChannel } from './environment';

/** So long before the client gives up, the server still waits for an answer too. */
const SPARE_MS = 4000;
/** A download may come over a newer connection while the channel's own is dead. */
const MAX_MISSED_PINGS = 2;

/** What the client keeps to itself. */
interface Heartbeat {
  _pingTimeoutTime: number;
  transport: { emit(event: 'packet', packet: { type: 'ping' }): void };
}

/** Opens a client's event channel, in a browser or outside. */
export function openEventChannel(
  connect: typeof io,
  url: string,
  { getAuthToken, signsOfLife }: Pick<ServerAccess, 'getAuthToken' | 'signsOfLife'>,
  options: Partial<ManagerOptions> = {},
): EventChannel {
  const channel: EventChannel = connect(url || '/', {
    // Some proxies refuse WebSockets. Others had only lost their network for a moment: the last entry lets a channel that
    // began with polling move up.
    transports: ['websocket', 'polling', 'websocket'],
    tryAllTransports: true,
    forceNew: true,
    reconnectionDelayMax: 4000,
    // Asked at every attempt: a password change brings a new token while the channel lives on.
    auth: (give) => {
      const token = getAuthToken();
      give(token ? { token } : {});
    },
    ...options,
  });
  const manager = channel.io;
  manager.on('error', ({ message }) => {
    // A proxy may also leave a WebSocket without any answer, and would do so at each attempt.
    if (message === 'timeout') manager.opts.transports = ['polling', 'websocket'];
  });
  manager.on('open', () => keepWhileReceiving(manager.engine, signsOfLife));
  return channel;
}

/**
 * On a slow line the server's pings wait behind a large file. Then the file counts as a ping, and the answer to it tells
 * the server that this side is alive.
 */
function keepWhileReceiving(engine: Manager['engine'], signsOfLife: ServerAccess['signsOfLife']): void {
  const heartbeat = engine as unknown as Heartbeat;
  let missedPings = 0;
  engine.on('packet', () => {
    missedPings = 0;
  });
  const stopListening = signsOfLife.add((sign) => {
    const isOverdue = heartbeat._pingTimeoutTime - Date.now() < SPARE_MS;
    if (sign !== 'download' || !isOverdue || missedPings === MAX_MISSED_PINGS) return;
    const missed = missedPings + 1;
    heartbeat.transport.emit('packet', { type: 'ping' });
    missedPings = missed;
  });
  engine.once('close', stopListening);
}
