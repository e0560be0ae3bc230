import type { Pressed } from '../../../../protocol/events';
import { normalizeReactions } from '../../../../protocol/message';
import type { Reaction } from '../../../../protocol/records';
import { Failure, Unreachable } from '../../failure';
import { createKeyedMutex } from '../../tools/mutex';
import type { Session } from '../session';
import type { SessionCore } from '../sessionContext';
import { findMessage } from './messageOperations';

const ANSWER_WITHIN_MS = 5000;
const FAILURE_TEXT = 'Не удалось поставить реакцию';

function hasReacted(reactions: Reaction[], emoji: string, userId: string): boolean {
  return reactions.some((reaction) => reaction.emoji === emoji && reaction.userIds.includes(userId));
}

function setReaction(reactions: Reaction[], { emoji, isOn }: Tap, userId: string): Reaction[] {
  const known = reactions.find((reaction) => reaction.emoji === emoji);
  if (!known) return isOn ? [...reactions, { emoji, count: 1, userIds: [userId] }] : reactions;
  if (known.userIds.includes(userId) === isOn) return reactions;

  const userIds = isOn ? [...known.userIds, userId] : known.userIds.filter((id) => id !== userId);
  const changed = { emoji, count: userIds.length, userIds };
  return reactions.flatMap((reaction) => {
    if (reaction !== known) return [reaction];
    return userIds.length > 0 ? [changed] : [];
  });
}

export interface ReactionActions extends Pick<Session, 'toggleReaction'> {
  /** Takes a list from the server, and gives it as this person should see it: with their pending taps. */
  receiveReactions(messageId: string, reactions: Reaction[]): Reaction[];
}

interface Tap extends Pressed {
  emoji: string;
}

/** A message while some of its taps have no answer. */
interface PendingTaps {
  /** What the server is known to have. */
  confirmed: Reaction[];
  taps: Set<Tap>;
}

export function createReactionActions(core: SessionCore): ReactionActions {
  const { environment, store, channel } = core;
  const pendingByMessage = new Map<string, PendingTaps>();
  /** The last tap on a message has to arrive last, over whichever way each of them goes. */
  const inTurn = createKeyedMutex<string>();

  const withTaps = ({ confirmed, taps }: PendingTaps) => {
    const userId = store.getState().user?.id ?? '';
    return [...taps].reduce((list, tap) => setReaction(list, tap, userId), confirmed);
  };

  /** Null when the server agrees without sending a list. */
  const send = async (messageId: string, tap: Tap): Promise<Reaction[] | null> => {
    const connected = channel.connected();
    if (!connected) {
      const path = `/api/messages/${encodeURIComponent(messageId)}/reactions`;
      const { reactions } = await environment.server.apiFetch(path, tap);
      return Array.isArray(reactions) ? normalizeReactions(reactions) : null;
    }
    const answer = await connected
      .timeout(ANSWER_WITHIN_MS)
      .emitWithAck('message:reaction', { messageId, ...tap })
      .catch(() => {
        throw new Unreachable(FAILURE_TEXT);
      });
    if (answer?.ok === false) throw new Failure(answer.error || FAILURE_TEXT);
    return Array.isArray(answer?.reactions) ? normalizeReactions(answer.reactions) : null;
  };

  return {
    receiveReactions: (messageId, reactions) => {
      const pending = pendingByMessage.get(messageId);
      if (!pending) return reactions;
      pending.confirmed = reactions;
      return withTaps(pending);
    },

    toggleReaction: async (messageId, emoji) => {
      const { user, open } = store.getState();
      const message = open && findMessage(core, open.roomId, messageId);
      if (!user || !message) return;

      const { roomId } = message;
      const isShown = (reactions: Reaction[]) => hasReacted(reactions, emoji, user.id);
      const pending = pendingByMessage.get(messageId) ?? { confirmed: message.reactions, taps: new Set() };
      const show = () =>
        core.apply({ kind: 'message:reactions-updated', messageId, roomId, reactions: withTaps(pending) });
      const tap = { emoji, isOn: !isShown(message.reactions) };
      pending.taps.add(tap);
      pendingByMessage.set(messageId, pending);
      void show();
      try {
        const answered = await inTurn(messageId, async () => {
          const reactions = await send(messageId, tap);
          // Another server may have taken back an earlier tap whose answer was lost: see `Pressed`.
          return reactions && isShown(reactions) !== tap.isOn ? send(messageId, tap) : reactions;
        });
        pending.confirmed = answered ?? setReaction(pending.confirmed, tap, user.id);
      } catch (error) {
        // No failure if an event has shown the result and only the acknowledgement is missing.
        if (isShown(pending.confirmed) !== tap.isOn) throw error;
      } finally {
        pending.taps.delete(tap);
        if (pending.taps.size === 0) pendingByMessage.delete(messageId);
        await show();
      }
    },
  };
}
