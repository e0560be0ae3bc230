/*
 * Keeps each room's messages in the order they arrived and tells the room's members about changes.
 * Sending, reacting and reading come in as socket events; paging, editing and deleting come as
 * HTTP routes, and both work on the same array. Messages are changed in place first and sent out
 * afterwards.
 */
import { randomUUID } from 'node:crypto';
import type { WireMessage } from '../../../protocol/records';
import { type Account, type Context, type OtherRoom, Refusal } from './context';

export function messages(context: Context): void {
  // Some calls name a message but no room, so the rooms are searched one after another.
  function find(id: string, caller: Account): { room: OtherRoom; message: WireMessage } {
    for (const room of context.rooms.values()) {
      const message = room.messages.find((candidate) => candidate.id === id);
      if (message) return { room: context.room(room.id, caller), message };
    }
    throw new Refusal(404, 'Сообщение не найдено');
  }

  // needsNewestKey is taken out here, so it is neither stored nor passed on.
  context.onEvent('message:send', (caller, { needsNewestKey: _, ...sent }) => {
    const room = context.room(sent.roomId, caller);
    const sender = { senderId: caller.id, senderUsername: caller.username, senderDisplayName: caller.displayName };
    // The server's own fields come last and win over fields of the same name in what was sent.
    const message = { ...sent, ...sender, id: randomUUID(), createdAt: context.habits.now(), reactions: [] };
    room.messages.push(message as unknown as WireMessage);
    context.send(room.members.keys(), 'message:new', message as unknown as WireMessage);
  });

  context.onEvent('message:reaction', (caller, { messageId, emoji }) => {
    const { room, message } = find(messageId, caller);
    const before = message.reactions.find((reaction) => reaction.emoji === emoji)?.userIds ?? [];
    const others = before.filter((id) => id !== caller.id);
    // A reaction is a toggle: the filtered list is shorter only if the caller was in it. From [a,
    // b], caller b leaves [a], and caller c makes [a, b, c].
    const userIds = others.length < before.length ? others : [...before, caller.id];
    message.reactions = message.reactions.filter((reaction) => reaction.emoji !== emoji);
    // An emoji that nobody uses any longer gets no entry, so no count of 0 is stored here.
    if (userIds.length > 0) message.reactions.push({ emoji, count: userIds.length, userIds });
    const { reactions } = message;
    context.send(room.members.keys(), 'message:reactions-updated', { messageId, roomId: room.id, reactions });
    return { reactions };
  });

  context.onEvent('messages:read', (caller, { roomId }) => {
    const { members, messages } = context.room(roomId, caller);
    const readAt = Date.now();
    Object.assign(members.get(caller.id) ?? {}, { readAt });
    // There is one flag for a message, not one for each reader: the first reader who isn't the
    // sender sets it, and it stays set.
    for (const message of messages) message.isRead ||= message.senderId !== caller.id;
    context.send(members.keys(), 'messages:read', { roomId, readerId: caller.id, readAt });
  });

  context.route('GET /api/rooms/:id/messages', ({ caller, params, query }) => {
    const { messages } = context.room(params.id, caller);
    // Without beforeId, or with an unknown one, the index is -1 and the page comes from the newest
    // end.
    const end = messages.findIndex(({ id }) => id === query.beforeId);
    const earlier = end < 0 ? messages : messages.slice(0, end);
    // The negative start counts from the end: of 120 messages, with no limit given, it takes
    // indexes 70 to 119, and hasMore is true.
    const page = earlier.slice(-Number(query.limit ?? 50));
    return { messages: page, hasMore: earlier.length > page.length };
  });

  context.route<{ text: string }>('PATCH /api/messages/:id', ({ caller, params, body }) => {
    const { room, message } = find(params.id, caller);
    Object.assign(message, { text: body.text, editedAt: Date.now() });
    context.send(room.members.keys(), 'message:updated', message);
    return { message };
  });

  context.route('DELETE /api/messages/:id', ({ caller, params }) => {
    const { room, message } = find(params.id, caller);
    // Has to be asked before the splice, which takes the message out of the list.
    const wasNewest = room.messages.at(-1) === message;
    room.messages.splice(room.messages.indexOf(message), 1);
    // Spreading false adds nothing, so newLastMessage is there only if the newest message went;
    // null then means that the room is empty.
    const newest = wasNewest && { newLastMessage: room.messages.at(-1) ?? null };
    context.send(room.members.keys(), 'message:deleted', { messageId: message.id, roomId: room.id, ...newest });
  });
}
