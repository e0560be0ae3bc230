import type { io, ManagerOptions } from 'socket.io-client';
import type { EventChannel } from './environment';

/** Opens a client's event channel, in a browser or outside. */
export function openEventChannel(
  connect: typeof io,
  url: string,
  getToken: () => string,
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
      const token = getToken();
      give(token ? { token } : {});
    },
    ...options,
  });
  const manager = channel.io;
  manager.on('error', ({ message }) => {
    // A proxy may also leave a WebSocket without any answer, and would do so at each attempt.
    if (message === 'timeout') manager.opts.transports = ['polling', 'websocket'];
  });
  return channel;
}
