import { Allowance } from '../base/allowance';
import type { Server } from '../base/context';
import { PacedWork } from '../base/pacedWork';
import { presenceAudience } from './audience';
import { findUser } from './users';

/**
 * A line may come and go hundreds of times a second. Each time the pages of the others are drawn anew, and everybody
 * waits until it is on the disk.
 */
const CHANGES_PER_SECOND = 1;
const CHANGES_IN_A_ROW = 20;
const PAUSE_MS = 1000;

/** A person is online while any device is connected. The connection says it all: "auth:init" adds nothing. */
export function presence(server: Server): void {
  const { database, events, http, now } = server;

  const changes = new Allowance(CHANGES_PER_SECOND, CHANGES_IN_A_ROW);
  const changed = new PacedWork((userId) => {
    database.run('UPDATE users SET lastSeen = ? WHERE id = ?', now(), userId);
    const user = findUser(server, userId);
    if (!user) return 0;
    const payload = { userId, online: events.isOnline(userId), lastSeen: user.lastSeen };
    events.send(presenceAudience(server, userId), 'user:presence', payload);
    return changes.take(userId) ? 0 : PAUSE_MS;
  });
  http.addHook('onClose', async () => changed.stop());

  events.onConnection((_socket, caller) => {
    if (events.connections(caller.id).length === 1) changed.run(caller.id);
  });
  events.onDisconnect((_socket, caller) => {
    if (!events.isOnline(caller.id)) changed.run(caller.id);
  });
}
