import { normalizeReactions } from '../../../../protocol/message';
import type { Reaction } from '../../../../protocol/records';
import { Failure } from '../../failure';
import type { SessionCore } from '../context';
import type { Session } from '../session';
import { findMessage } from './messageActions';

/** The server answers at once; whoever is slower than this has probably been heard all the same. */
const ANSWER_WITHIN_MS = 5000;

/** Adds one's own emoji, or takes it back. */
export function toggleReaction(reactions: Reaction[], emoji: string, userId: string): Reaction[] {
  return setReaction(reactions, emoji, userId, !hasReacted(reactions, emoji, userId));
}

function hasReacted(reactions: Reaction[], emoji: string, userId: string): boolean {
  return reactions.some((reaction) => reaction.emoji === emoji && reaction.userIds.includes(userId));
}

function setReaction(reactions: Reaction[], emoji: string, userId: string, isWanted: boolean): Reaction[] {
  const known = reactions.find((reaction) => reaction.emoji === emoji);
  if (!known) return isWanted ? [...reactions, { emoji, count: 1, userIds: [userId] }] : reactions;
  if (known.userIds.includes(userId) === isWanted) return reactions;

  const userIds = isWanted ? [...known.userIds, userId] : known.userIds.filter((id) => id !== userId);
  const changed = { emoji, count: userIds.length, userIds };
  return reactions.flatMap((reaction) => {
    if (reaction !== known) return [reaction];
    return userIds.length > 0 ? [changed] : [];
  });
}

export interface ReactionActions extends Pick<Session, 'toggleReaction'> {
  /** The server's list as this person should see it: what they have just tapped is on its way. */
  withOwnWishes(messageId: string, reactions: Reaction[]): Reaction[];
}

interface Wish {
  messageId: string;
  emoji: string;
  isWanted: boolean;
}

export function createReactionActions(core: SessionCore): ReactionActions {
  const { surroundings, store, channel } = core;
  let wishes: Wish[] = [];

  const withOwnWishes = (messageId: string, reactions: Reaction[]) => {
    const userId = store.getState().user?.id ?? '';
    return wishes
      .filter((wish) => wish.messageId === messageId)
      .reduce((list, { emoji, isWanted }) => setReaction(list, emoji, userId, isWanted), reactions);
  };

  /** Null when the server is silent. */
  const ask = async (messageId: string, emoji: string): Promise<Reaction[] | null> => {
    const connected = channel.connected();
    if (!connected) {
      const path = `/api/messages/${encodeURIComponent(messageId)}/reactions`;
      const { reactions } = await surroundings.server.apiFetch<{ reactions?: unknown }>(path, { emoji });
      return Array.isArray(reactions) ? normalizeReactions(reactions) : null;
    }
    const answer = await connected
      .timeout(ANSWER_WITHIN_MS)
      .emitWithAck('message:reaction', { messageId, emoji })
      .catch(() => null);
    if (answer?.ok === false) throw new Failure(answer.error || 'Не удалось поставить реакцию');
    return Array.isArray(answer?.reactions) ? normalizeReactions(answer.reactions) : null;
  };

  return {
    withOwnWishes,
    toggleReaction: async (messageId, emoji) => {
      const { user, open } = store.getState();
      const message = open && findMessage(core, open.roomId, messageId);
      if (!user) return;
      if (!message) return void (await ask(messageId, emoji));
      const { roomId } = message;
      const show = (reactions: Reaction[]) =>
        core.apply({ kind: 'message:reactions-updated', messageId, roomId, reactions });

      const isWanted = !hasReacted(message.reactions, emoji, user.id);
      const wish: Wish = { messageId, emoji, isWanted };
      wishes.push(wish);
      void show(setReaction(message.reactions, emoji, user.id, isWanted));
      try {
        const reactions = await ask(messageId, emoji);
        wishes = wishes.filter((other) => other !== wish);
        if (reactions) await show(withOwnWishes(messageId, reactions));
      } catch (error) {
        wishes = wishes.filter((other) => other !== wish);
        const current = findMessage(core, roomId, messageId)?.reactions;
        if (current) await show(withOwnWishes(messageId, setReaction(current, emoji, user.id, !isWanted)));
        throw error;
      }
    },
  };
}
