import type { Server } from '../base/context';
import { presenceAudience } from './audience';

/** A person is online while any device is connected. The connection says it all: "auth:init" adds nothing. */
export function presence(server: Server): void {
  const { database, events, now } = server;

  function announce(userId: string, online: boolean): void {
    const lastSeen = now();
    const exists = database.run('UPDATE users SET lastSeen = ? WHERE id = ?', lastSeen, userId) > 0;
    if (exists) events.send(presenceAudience(server, userId), 'user:presence', { userId, online, lastSeen });
  }

  events.onConnection((_socket, caller) => {
    if (events.connections(caller.id).length === 1) announce(caller.id, true);
  });
  events.onDisconnect((_socket, caller) => {
    if (!events.isOnline(caller.id)) announce(caller.id, false);
  });
}
