import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Message, PollData, Room, User } from '../../../protocol/records';
import { describeError, Failure, isAbortError } from '../../core/failure';
import { isStickerMessage } from '../../core/session/stickerMessage';
import { isReadable } from '../../widgets/forward/targets';
import type { ChatContext } from '../context';
import type { ChatPolicy } from '../policy';
import { sendPoll } from './sendPoll';

/** What can be done with a message, besides answering, reacting and pinning, which always can. */
export interface MessageOffer {
  edit: boolean;
  forward: boolean;
  copy: boolean;
  save: boolean;
  /** For everybody. */
  delete: boolean;
  closePoll: boolean;
}

export interface MessageActions {
  /** One pin change at a time. */
  readonly store: StoreApi<{ isPinBusy: boolean }>;
  offer(message: Message): MessageOffer;
  toggleReaction(messageId: string, emoji: string): Promise<void>;
  /** For the poll's dialog, which shows a failure itself and keeps what was typed. */
  createPoll(poll: PollData, signal?: AbortSignal): Promise<void>;
  vote(pollId: string, optionId: string, messageId: string): Promise<void>;
  closePoll(message: Message): Promise<void>;
  copyText(message: Message): Promise<void>;
  /** Unpins the message if it is the pinned one. */
  togglePin(messageId: string): Promise<void>;
  unpin(): Promise<void>;
  /** At once: a layout that asks first does so before. */
  deleteMessage(messageId: string): Promise<void>;
}

export function offerActions(
  message: Message,
  user: Pick<User, 'id' | 'isDev'>,
  room: Pick<Room, 'createdBy'> | undefined,
  { notesDownloadable }: Pick<ChatPolicy, 'notesDownloadable'>,
): MessageOffer {
  const { type, fileUrl, text, pollData } = message;
  const isOwn = message.senderId === user.id;
  const canRead = isReadable(message);
  const hasWords = type === 'text' || (type === 'file' && !isStickerMessage(message));
  return {
    edit: isOwn && canRead && hasWords,
    forward: canRead,
    copy: canRead && text !== '',
    save: fileUrl !== '' && (type === 'file' || notesDownloadable),
    delete: isOwn || user.isDev,
    closePoll: pollData?.closed === false && (isOwn || user.isDev || room?.createdBy === user.id),
  };
}

export function createMessageActions(context: ChatContext, roomId: string): MessageActions {
  const { session, device, getPolicy } = context;
  const store = createStore(() => ({ isPinBusy: false }));
  const findRoom = () => session.store.getState().rooms.find(({ id }) => id === roomId);

  const attempt = async (work: () => Promise<void>, failure: string | undefined, success?: string) => {
    try {
      await work();
      context.tell(success, 'success');
    } catch (error) {
      context.tellFailure(error, failure);
    }
  };
  const changePin = async (work: () => Promise<void>, failure: string, success: string) => {
    if (store.getState().isPinBusy) return;
    store.setState({ isPinBusy: true });
    await attempt(work, failure, success);
    store.setState({ isPinBusy: false });
  };
  const unpin = (failure: string) => changePin(() => session.unpinMessage(roomId), failure, 'Сообщение откреплено');

  return {
    store,
    offer: (message) =>
      offerActions(message, session.store.getState().user ?? { id: '', isDev: false }, findRoom(), getPolicy()),

    toggleReaction: (messageId, emoji) =>
      attempt(() => session.toggleReaction(messageId, emoji), getPolicy().texts.reactionRefused),

    createPoll: async (poll, signal) => {
      const { pollNotCreated, pollCreated } = getPolicy().texts;
      try {
        await sendPoll(session, roomId, poll, { signal });
      } catch (error) {
        throw isAbortError(error) ? error : new Failure(describeError(error, pollNotCreated));
      }
      context.tell(pollCreated, 'success');
    },
    vote: (pollId, optionId, messageId) =>
      attempt(() => session.votePoll(pollId, optionId, { messageId, roomId }), getPolicy().texts.notVoted),
    closePoll: ({ id, pollData }) => {
      const close = () => session.closePoll(pollData?.id || id, { messageId: id, roomId });
      return attempt(close, 'Не удалось закрыть опрос', getPolicy().texts.pollClosed);
    },

    copyText: async ({ text }) => {
      const isCopied = await device.copyText(text);
      if (isCopied) context.tell('Текст скопирован', 'success');
      else context.tell('Не удалось скопировать текст', 'error');
    },

    togglePin: (messageId) => {
      const { pinNotChanged } = getPolicy().texts;
      if (findRoom()?.pinnedMessageId === messageId) return unpin(pinNotChanged);
      return changePin(() => session.pinMessage(roomId, messageId), pinNotChanged, 'Сообщение закреплено');
    },
    unpin: () => unpin('Не удалось открепить сообщение'),

    deleteMessage: (messageId) =>
      attempt(
        () => session.deleteMessage(messageId, roomId),
        'Не удалось удалить сообщение',
        getPolicy().texts.deleted,
      ),
  };
}
