/*
 * Adds and removes emoji reactions, which are stored as a JSON list in the message row. The socket
 * event and the HTTP route both end in react, which checks the press, changes the list through
 * toggleReaction, stores it and sends the whole new list to the room.
 */
import { isEmoji } from '../../protocol/message';
import type { Reaction } from '../../protocol/records';
import type { Caller, Server } from '../base/context';
import { Fields } from '../base/fields';
import { badRequest, clash } from '../base/refusal';
import { memberIds } from '../people/members';
import { requireMessage } from './messages';

const MAX_EMOJI_LENGTH = 32;
const MAX_REACTIONS_PER_PERSON = 20;

export function reactions(server: Server): void {
  const { database, http, events } = server;

  // Nothing is awaited between reading the list and writing it back, so two presses handled by
  // this process cannot overwrite each other. An await in between would break that.
  function react(caller: Caller, messageId: string, pressed: Fields): { reactions: Reaction[] } {
    const emoji = pressed.neededText('emoji', MAX_EMOJI_LENGTH);
    const { message } = requireMessage(server, messageId, caller);
    if (!isEmoji(emoji)) throw badRequest('Реакцией может быть только эмодзи');
    const before: Reaction[] = JSON.parse(message.reactions);
    const own = before.filter(({ userIds }) => userIds.includes(caller.id)).map((reaction) => reaction.emoji);
    const wasOn = own.includes(emoji);
    const isOn = pressed.isOn(wasOn);
    // A press that changes nothing is answered without a write or an event. It also protects
    // toggleReaction, which flips the state whatever was asked for.
    if (isOn === wasOn) return { reactions: before };
    // Counts the person's different emoji on this message. At 20 a further one is refused, but
    // taking one back still works.
    if (isOn && own.length >= MAX_REACTIONS_PER_PERSON) {
      throw clash('Слишком много реакций на одно сообщение');
    }
    const changed = toggleReaction(before, emoji, caller.id);
    const stored = JSON.stringify(changed);
    database.run('UPDATE messages SET reactions = ? WHERE id = ?', stored, messageId);
    const payload = { messageId, roomId: message.roomId, reactions: changed };
    events.send(memberIds(server, message.roomId), 'message:reactions-updated', payload);
    return { reactions: changed };
  }

  events.on('message:reaction', (caller, payload) => react(caller, payload.id('messageId'), payload));

  http.post<{ Params: { id: string } }>('/api/messages/:id/reactions', async ({ caller, params, body }) =>
    react(caller, params.id, new Fields(body)),
  );
}

/** Adds the person's emoji or takes it back; one without people goes. */
function toggleReaction(reactions: Reaction[], emoji: string, userId: string): Reaction[] {
  const before = reactions.find((reaction) => reaction.emoji === emoji)?.userIds ?? [];
  const userIds = before.includes(userId) ? before.filter((id) => id !== userId) : [...before, userId];
  const changed = { emoji, count: userIds.length, userIds };
  // A known emoji keeps its place in the list and a new one goes to the end. When the last person
  // leaves, its count is 0 and the filter drops it.
  const all =
    before.length > 0 ? reactions.map((one) => (one.emoji === emoji ? changed : one)) : [...reactions, changed];
  return all.filter((reaction) => reaction.count > 0);
}
