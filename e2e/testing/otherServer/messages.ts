import { randomUUID } from 'node:crypto';
import type { WireMessage } from '../../../protocol/records';
import { type Account, type House, type OtherRoom, Refusal } from './house';

export function messages(house: House): void {
  function find(id: string, caller: Account): { room: OtherRoom; message: WireMessage } {
    for (const room of house.rooms.values()) {
      const message = room.messages.find((candidate) => candidate.id === id);
      if (message) return { room: house.room(room.id, caller), message };
    }
    throw new Refusal(404, 'Сообщение не найдено');
  }

  house.listen('message:send', (caller, { needsNewestKey: _, ...sent }) => {
    const room = house.room(sent.roomId, caller);
    const sender = { senderId: caller.id, senderUsername: caller.username, senderDisplayName: caller.displayName };
    const message = { ...sent, ...sender, id: randomUUID(), createdAt: house.habits.now(), reactions: [] };
    room.messages.push(message as unknown as WireMessage);
    house.send(room.members.keys(), 'message:new', message as unknown as WireMessage);
  });

  house.listen('message:reaction', (caller, { messageId, emoji }) => {
    const { room, message } = find(messageId, caller);
    const before = message.reactions.find((reaction) => reaction.emoji === emoji)?.userIds ?? [];
    const others = before.filter((id) => id !== caller.id);
    const userIds = others.length < before.length ? others : [...before, caller.id];
    message.reactions = message.reactions.filter((reaction) => reaction.emoji !== emoji);
    if (userIds.length > 0) message.reactions.push({ emoji, count: userIds.length, userIds });
    const { reactions } = message;
    house.send(room.members.keys(), 'message:reactions-updated', { messageId, roomId: room.id, reactions });
    return { reactions };
  });

  house.listen('messages:read', (caller, { roomId }) => {
    const { members, messages } = house.room(roomId, caller);
    const readAt = Date.now();
    Object.assign(members.get(caller.id) ?? {}, { readAt });
    for (const message of messages) message.isRead ||= message.senderId !== caller.id;
    house.send(members.keys(), 'messages:read', { roomId, readerId: caller.id, readAt });
  });

  house.answer('GET /api/rooms/:id/messages', ({ caller, params, query }) => {
    const { messages } = house.room(params.id, caller);
    const end = messages.findIndex(({ id }) => id === query.beforeId);
    const earlier = end < 0 ? messages : messages.slice(0, end);
    const page = earlier.slice(-Number(query.limit ?? 50));
    return { messages: page, hasMore: earlier.length > page.length };
  });

  house.answer<{ text: string }>('PATCH /api/messages/:id', ({ caller, params, body }) => {
    const { room, message } = find(params.id, caller);
    Object.assign(message, { text: body.text, editedAt: Date.now() });
    house.send(room.members.keys(), 'message:updated', message);
    return { message };
  });

  house.answer('DELETE /api/messages/:id', ({ caller, params }) => {
    const { room, message } = find(params.id, caller);
    const wasNewest = room.messages.at(-1) === message;
    room.messages.splice(room.messages.indexOf(message), 1);
    const newest = wasNewest && { newLastMessage: room.messages.at(-1) ?? null };
    house.send(room.members.keys(), 'message:deleted', { messageId: message.id, roomId: room.id, ...newest });
  });
}
