import type { OwnUser } from '../../../protocol/records';
import type { Environment, EventChannel } from './environment';

const RECONNECT_AFTER_MS = 1000;
const LONGEST_PAUSE_MS = 30_000;
const REFUSED_TOKEN = /unauthorized|токен|token/i;

/** The one event channel of a session. It reconnects by itself as long as somebody is signed in. */
export interface Channel {
  open(user: OwnUser): void;
  close(): void;
  /** Null without a connection. */
  connected(): EventChannel | null;
  /** Also without a connection: then whatever is sent waits for it. */
  opened(): EventChannel | null;
  /** Connects unless an attempt is under way already. */
  reconnectNow(): void;
}

export interface ChannelEvents {
  onOpen(channel: EventChannel, user: OwnUser): void;
  onClose(): void;
  onConnect(channel: EventChannel): void;
  onDisconnect(): void;
  onEvent(name: string, payload: unknown): void;
  /** The server doesn't accept the token any more. */
  onRefused(): void;
}

export function createChannel({ server, clock, connect: openChannel }: Environment, events: ChannelEvents): Channel {
  let current: EventChannel | null = null;

  /** While an attempt runs, a second one would send a second greeting, for which the server cuts the connection. */
  const connect = () => {
    if (current && !current.active) current.connect();
  };

  const listen = (channel: EventChannel) => {
    let pause = RECONNECT_AFTER_MS;
    // After a break the client returns by itself, but not when the server has refused it or ended the connection.
    const returnLater = () => {
      clock.after(pause, () => current === channel && connect());
      pause = Math.min(pause * 2, LONGEST_PAUSE_MS);
    };

    channel.on('connect', () => {
      pause = RECONNECT_AFTER_MS;
      events.onConnect(channel);
    });
    channel.on('disconnect', (reason) => {
      events.onDisconnect();
      if (reason === 'io server disconnect') returnLater();
    });
    channel.on('connect_error', ({ message }) => {
      if (REFUSED_TOKEN.test(message)) events.onRefused();
      else if (!channel.active) returnLater();
    });
    channel.onAny(events.onEvent);
  };

  const close = () => {
    if (!current) return;
    const channel = current;
    events.onClose();
    current = null;
    channel.off();
    channel.offAny();
    channel.disconnect();
  };

  return {
    open: (user) => {
      close();
      const channel = openChannel(server.getServerUrl() || '/');
      current = channel;
      listen(channel);
      events.onOpen(channel, user);
    },
    close,
    connected: () => (current?.connected ? current : null),
    opened: () => current,
    reconnectNow: connect,
  };
}
