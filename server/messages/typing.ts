import type { Server } from '../base/context';
import { otherMemberIds, requireMember } from '../people/members';
import { findUser } from '../people/users';

/** Who is writing right now. Nothing of it is stored. */
export function typing(server: Server): void {
  const { events } = server;
  /** Rooms in which a connection is typing. */
  const typingIn = new WeakMap<object, Set<string>>();

  events.on('typing:start', (caller, payload, socket) => {
    const room = requireMember(server, payload.id('roomId'), caller);
    typingIn.set(socket, (typingIn.get(socket) ?? new Set()).add(room.id));
    announceTyping(server, room.id, caller.id, true);
    return undefined;
  });

  events.on('typing:stop', (caller, payload, socket) => {
    const roomId = payload.id('roomId');
    // Somebody just removed still has to stop.
    const wasTyping = typingIn.get(socket)?.delete(roomId);
    if (!wasTyping) requireMember(server, roomId, caller);
    announceTyping(server, roomId, caller.id, false);
    return undefined;
  });

  // Some screens would show a typing person forever.
  events.onDisconnect((socket, caller) => {
    for (const roomId of typingIn.get(socket) ?? []) announceTyping(server, roomId, caller.id, false);
  });
}

export function announceTyping(server: Server, roomId: string, userId: string, isTyping: boolean): void {
  const row = findUser(server, userId);
  const user = row && { id: row.id, username: row.username, displayName: row.displayName };
  server.events.send(otherMemberIds(server, roomId, userId), 'typing:update', { roomId, user, userId, isTyping });
}
