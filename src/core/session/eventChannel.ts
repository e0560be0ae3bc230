import type { io, Manager, ManagerOptions } from 'socket.io-client';
import type { ServerAccess } from '../server/serverAccess';
import type { EventChannel } from './environment';

/** Less than any server waits for an answer. */
const PING_EVERY_MS = 4000;

interface PacketSource {
  emit(event: 'packet', packet: { type: 'ping' }): void;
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
 * On a slow line the server's pings wait behind a large file. Then the file is the sign that the line is alive, and
 * counts as a ping. The answer to it tells the server the same.
 */
function keepWhileReceiving(engine: Manager['engine'], signsOfLife: ServerAccess['signsOfLife']): void {
  let countedAt = Date.now();
  const stopListening = signsOfLife.add((sign) => {
    if (sign !== 'answer' || Date.now() - countedAt < PING_EVERY_MS) return;
    countedAt = Date.now();
    (engine.transport as unknown as PacketSource).emit('packet', { type: 'ping' });
  });
  engine.once('close', stopListening);
}
