import type { Server } from '../base/context';
import type { ClientSocket } from '../base/events';
import { PacedWork } from '../base/pacedWork';
import { RecentValues } from '../base/recentValues';
import { findMembership, otherMemberIds, requireMember } from '../people/members';
import { findUser } from '../people/users';

/** Clients report each key, and show a person as typing for some seconds after the last report. */
const REPORTED_EVERY_MS = 2000;
const MAX_REMEMBERED = 10_000;

/** Who is writing right now. Nothing of it is stored. */
export function typing(server: Server): void {
  const { events, http } = server;
  /** Connections on which somebody is typing, by person and room. */
  const typists = new Map<string, Set<ClientSocket>>();
  /** Those of whom the others have just heard that they stopped. */
  const stopped = new RecentValues<true>(MAX_REMEMBERED, {
    lifetimeMs: REPORTED_EVERY_MS,
    now: () => performance.now(),
  });

  /** Whoever begins again at once, as after a short message, shows up again once the pause is over. */
  const starts = new PacedWork((key) => {
    const [roomId = '', userId = ''] = key.split(' ');
    if (!typists.has(key) || !findMembership(server, roomId, userId)) return 0;
    stopped.delete(key);
    announceTyping(server, roomId, userId, true);
    return REPORTED_EVERY_MS;
  });
  http.addHook('onClose', async () => starts.stop());

  /** Always told at once: some screens would show a typing person forever. */
  function stop(key: string, socket: ClientSocket): void {
    const devices = typists.get(key);
    devices?.delete(socket);
    if (devices?.size) return;
    typists.delete(key);
    if (stopped.get(key)) return;
    const [roomId = '', userId = ''] = key.split(' ');
    stopped.set(key, true);
    announceTyping(server, roomId, userId, false);
  }

  events.on('typing:start', (caller, payload, socket) => {
    const key = `${requireMember(server, payload.id('roomId'), caller).id} ${caller.id}`;
    typists.set(key, (typists.get(key) ?? new Set()).add(socket));
    starts.run(key);
    return undefined;
  });

  events.on('typing:stop', (caller, payload, socket) => {
    const roomId = payload.id('roomId');
    const key = `${roomId} ${caller.id}`;
    // Somebody just removed still has to stop.
    if (!typists.get(key)?.has(socket)) requireMember(server, roomId, caller);
    stop(key, socket);
    return undefined;
  });

  events.onDisconnect((socket) => {
    for (const [key, devices] of typists) if (devices.has(socket)) stop(key, socket);
  });
}

export function announceTyping(server: Server, roomId: string, userId: string, isTyping: boolean): void {
  const row = findUser(server, userId);
  const user = row && { id: row.id, username: row.username, displayName: row.displayName };
  server.events.send(otherMemberIds(server, roomId, userId), 'typing:update', { roomId, user, userId, isTyping });
}
