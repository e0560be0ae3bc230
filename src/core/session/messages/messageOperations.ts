import { encryptString } from '../../../../protocol/crypto/texts';
import type { Message, PollData, WireMessage } from '../../../../protocol/records';
import { Failure } from '../../failure';
import { createKeyedMutex } from '../../tools/mutex';
import type { Session } from '../session';
import type { SessionCore } from '../sessionContext';
import { findRoom } from '../sessionState';
import { decryptMessageForView } from './decrypting';
import { refuseTooLong, requireRoom, requireRoomKey } from './sealing';

interface PollPlace {
  messageId: string;
  roomId: string;
}

interface PollAnswer {
  poll?: PollData | string;
  messageId?: string;
  roomId?: string;
}

export type MessageOperations = Pick<
  Session,
  'editMessage' | 'deleteMessage' | 'votePoll' | 'closePoll' | 'markMessageListened' | 'startTyping' | 'stopTyping'
>;

/**
 * The server also sends each change to everybody, in order with all other events. An answer that comes after that is out
 * of date: somebody may have read, voted or edited since.
 */
export function createMessageOperations(
  core: SessionCore,
  fetchMessage: Session['fetchSingleMessage'],
): MessageOperations {
  const { environment, store, channel, keyring } = core;
  const { apiFetch } = environment.server;

  /** The server's answer depends on what was chosen before. */
  const voteInTurn = createKeyedMutex<string>();
  const pendingVotes = new Set<{ messageId: string; optionId: string }>();

  const findPoll = ({ roomId, messageId }: PollPlace) => findMessage(core, roomId, messageId)?.pollData;

  /** Gives the poll as the server answered it. */
  const sendPollAction = (action: 'vote' | 'close', place: PollPlace & { pollId: string }, choice: object = {}) =>
    core.journal.during(async (since) => {
      const answer = await apiFetch<PollAnswer>(`/api/polls/${action}`, { ...place, ...choice });
      const { poll, messageId = place.messageId, roomId = place.roomId } = answer;
      if (!poll) return null;
      return core.inRoomOrder(roomId, async () => {
        const room = findRoom(store.getState(), roomId);
        const keyEpoch = findMessage(core, roomId, messageId)?.keyEpoch;
        const pollData = await keyring.decryptPoll(poll, room, keyEpoch);
        const isOutdated = since.some(({ event }) => event.kind === 'poll:updated' && event.messageId === messageId);
        if (pollData && !isOutdated) {
          await core.apply({ kind: 'poll:updated', messageId, roomId, pollId: pollData.id, pollData });
        }
        return pollData;
      });
    });

  return {
    editMessage: async (roomId, messageId, text, allowEmpty = false) => {
      const trimmed = text.trim();
      if (!trimmed && !allowEmpty) throw new Failure('Текст сообщения не может быть пустым');
      refuseTooLong(trimmed);
      const room = requireRoom(core, roomId);
      // The message keeps its epoch, so its new text needs the key of that epoch.
      const edited = findMessage(core, roomId, messageId) ?? (await fetchMessage(roomId, messageId));
      if (!edited) throw new Failure('Не удалось отредактировать сообщение');
      const { key } = await requireRoomKey(core, room, edited.keyEpoch);
      const sealed = await encryptString(key, trimmed);
      return core.journal.during(async (since) => {
        const path = `/api/messages/${encodeURIComponent(messageId)}`;
        const { message: wire } = await apiFetch<{ message?: WireMessage }>(path, { text: sealed }, 'PATCH');
        if (!wire) return null;
        return core.inRoomOrder(roomId, async () => {
          const message = await decryptMessageForView(core, wire);
          const isOutdated = since.some(
            ({ event }) => event.kind === 'message:updated' && event.message.id === messageId,
          );
          if (message && !isOutdated) await core.apply({ kind: 'message:updated', message });
          return message;
        });
      });
    },

    deleteMessage: async (messageId, roomId) => {
      await apiFetch(`/api/messages/${encodeURIComponent(messageId)}`, undefined, 'DELETE');
      await core.inRoomOrder(roomId, () => core.apply({ kind: 'message:deleted', messageId, roomId }));
    },

    votePoll: (pollId, optionId, place) => {
      const isChosen = (poll?: PollData | null) => poll?.options.find(({ id }) => id === optionId)?.votedByMe;
      const { messageId } = place;
      const shown = findPoll(place);
      // With a single choice, another answer on its way moves the vote: whoever returns to the old one wants to keep it.
      const isReturning =
        !shown?.isMultiple &&
        [...pendingVotes].some((other) => other.messageId === messageId && other.optionId !== optionId);
      // What was pressed is what shows now, whatever becomes of it before this vote has its turn.
      const isOn = isReturning || !isChosen(shown);
      const vote = () => sendPollAction('vote', { pollId, ...place }, { optionId, isOn });
      const pending = { messageId, optionId };
      pendingVotes.add(pending);
      return voteInTurn(messageId, async () => {
        const answered = await vote().catch((error) => {
          // No failure if an event has shown the vote and only the answer is missing.
          if (isChosen(findPoll(place)) !== isOn) throw error;
          return null;
        });
        // Another server may have taken back an earlier vote whose answer was lost: see `Pressed`.
        if (isChosen(answered) === !isOn) await vote();
      }).finally(() => pendingVotes.delete(pending));
    },
    closePoll: async (pollId, place) => {
      await sendPollAction('close', { pollId, ...place }).catch((error) => {
        if (!findPoll(place)?.closed) throw error;
      });
    },

    markMessageListened: (messageId, roomId) => {
      const userId = store.getState().user?.id;
      if (userId) channel.opened()?.emit('message:listened', { messageId, roomId, userId });
    },

    // Only while connected: queued typing events would be out of date when they arrive.
    startTyping: (roomId) => {
      const { user } = store.getState();
      if (!user) return;
      const { id, username, displayName } = user;
      channel
        .connected()
        ?.emit('typing:start', { roomId, user: { id, username, displayName: displayName || username } });
    },
    stopTyping: (roomId) => {
      const userId = store.getState().user?.id;
      if (userId) channel.connected()?.emit('typing:stop', { roomId, userId });
    },
  };
}

/** A message that is on the screen or in the room list. */
export function findMessage({ store }: SessionCore, roomId: string, messageId: string): Message | null {
  const { open } = store.getState();
  const opened = open?.roomId === roomId ? open.messages.find(({ id }) => id === messageId) : undefined;
  const last = findRoom(store.getState(), roomId)?.lastMessage;
  return opened ?? (last?.id === messageId ? last : null);
}
