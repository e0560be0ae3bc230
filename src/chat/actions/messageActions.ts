/*
 * Decides which actions a message offers and carries them out. offerActions is a pure rule over
 * message, user, room and policy; createMessageActions binds it to one room and the current
 * session state. Reacting, voting, closing, deleting and pinning go through run(), which turns a
 * failure into a notice instead of a rejection, and pin changes first pass changePin(), which lets
 * one through at a time. Creating a poll rejects instead, so that its caller can show the failure.
 */
import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Message, PollData, Room, User } from '../../../protocol/records';
import { describeError, Failure, type FailureTexts, isAbortError } from '../../core/failure';
import { findRoom } from '../../core/session/sessionState';
import { isStickerMessage } from '../../core/session/stickerMessage';
import { isReadable } from '../../widgets/messages/forward/targets';
import type { ChatContext } from '../chatContext';
import type { ChatPolicy } from '../chatPolicy';
import { sendPoll } from './sendPoll';

/** What can be done with a message, besides replying, reacting and pinning, which are always possible. */
export interface MessageOffer {
  edit: boolean;
  forward: boolean;
  copy: boolean;
  save: boolean;
  /** To the user's own packs. */
  addSticker: boolean;
  /** For everybody. */
  delete: boolean;
  closePoll: boolean;
}

export interface MessageActions {
  /** Only one pin request runs at a time. */
  readonly store: StoreApi<{ isPinBusy: boolean }>;
  offer(message: Message): MessageOffer;
  toggleReactionOptimistic(messageId: string, emoji: string): Promise<void>;
  /** For the poll's dialog, which shows a failure itself and keeps what was typed. */
  createPoll(poll: PollData, signal?: AbortSignal): Promise<void>;
  submitPollVote(pollId: string, optionId: string, messageId: string): Promise<void>;
  submitPollClose(message: Message): Promise<void>;
  copyText(message: Message): Promise<void>;
  /** Unpins the message if it is the pinned one. */
  togglePinMessage(messageId: string): Promise<void>;
  unpinPinnedMessage(): Promise<void>;
  /** Deletes at once. A confirmation is up to the layout. */
  deleteMessageForEveryone(messageId: string): Promise<void>;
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
  // A file is editable for its caption, even an empty one. Voice notes, polls and stickers are
  // left out.
  const hasEditableText = type === 'text' || (type === 'file' && !isStickerMessage(message));
  // An own photo without a caption gets edit, forward, save and delete, but not copy, which needs
  // text. Voice notes can be saved only where the policy allows it, and developers may delete what
  // others wrote.
  return {
    edit: isOwn && canRead && hasEditableText,
    forward: canRead,
    copy: canRead && text !== '',
    addSticker: fileUrl !== '' && isStickerMessage(message),
    save: fileUrl !== '' && (type === 'file' || notesDownloadable),
    delete: isOwn || user.isDev,
    closePoll: pollData?.closed === false && (isOwn || user.isDev || room?.createdBy === user.id),
  };
}

export function createMessageActions(context: ChatContext, roomId: string): MessageActions {
  const { session, device, getPolicy } = context;
  const store = createStore(() => ({ isPinBusy: false }));
  // Looked up at each call, because the pinned message can change while these actions live.
  const getRoom = () => findRoom(session.store.getState(), roomId);

  // Catches what the work throws, so a caller awaiting it learns nothing of a failure. changePin
  // relies on this to clear its flag.
  const run = async (work: () => Promise<void>, failure: FailureTexts | undefined, success?: string) => {
    try {
      await work();
      context.showNotice(success, 'success');
    } catch (error) {
      context.showFailure(error, failure);
    }
  };
  const changePin = async (change: () => Promise<void>, failure: FailureTexts) => {
    // No await lies between this check and the next line, so two quick taps can't both pass. The
    // second is dropped, not queued.
    if (store.getState().isPinBusy) return;
    store.setState({ isPinBusy: true });
    await run(change, failure);
    store.setState({ isPinBusy: false });
  };
  // Shows its own notice, because changePin passes no success text to run().
  const pin = async (messageId: string) => {
    await session.pinMessage(roomId, messageId);
    context.showNotice('Сообщение закреплено', 'success');
  };
  const unpin = async () => {
    await session.unpinMessage(roomId);
    context.showNotice('Сообщение откреплено', 'info');
  };

  return {
    store,
    offer: (message) =>
      offerActions(message, session.store.getState().user ?? { id: '', isDev: false }, getRoom(), getPolicy()),

    toggleReactionOptimistic: (messageId, emoji) => {
      // Without a connection the banner above the list already says what is wrong.
      const failure = session.store.getState().connected ? getPolicy().texts.reactionRefused : undefined;
      return run(() => session.toggleReaction(messageId, emoji), failure);
    },

    createPoll: async (poll, signal) => {
      const { pollNotCreated, pollCreated } = getPolicy().texts;
      try {
        await sendPoll(context, roomId, poll, { signal });
      } catch (error) {
        // An abort stays recognisable to the caller as a cancellation; other errors become a text
        // ready to show.
        throw isAbortError(error) ? error : new Failure(describeError(error, pollNotCreated));
      }
      context.showSent(pollCreated);
    },
    submitPollVote: (pollId, optionId, messageId) =>
      run(() => session.votePoll(pollId, optionId, { messageId, roomId }), getPolicy().texts.notVoted),
    submitPollClose: ({ id, pollData }) => {
      const { pollNotClosed, pollClosed } = getPolicy().texts;
      // A poll without an id of its own is closed under the id of its message.
      return run(() => session.closePoll(pollData?.id || id, { messageId: id, roomId }), pollNotClosed, pollClosed);
    },

    copyText: async ({ text }) => {
      // A failure to copy is read from the result, so this doesn't go through run().
      const isCopied = await device.copyText(text);
      if (isCopied) context.showNotice('Текст скопирован', 'success');
      else context.showNotice('Не удалось скопировать текст', 'error');
    },

    togglePinMessage: (messageId) => {
      // Decided at the moment of the call: the pinned message is unpinned, another one is pinned.
      // Both directions share one failure text, while unpinPinnedMessage has its own.
      const isPinned = getRoom()?.pinnedMessageId === messageId;
      return changePin(isPinned ? unpin : () => pin(messageId), getPolicy().texts.pinNotChanged);
    },
    unpinPinnedMessage: () => changePin(unpin, getPolicy().texts.notUnpinned),

    deleteMessageForEveryone: (messageId) => {
      const { notDeleted, deleted } = getPolicy().texts;
      return run(() => session.deleteMessage(messageId, roomId), notDeleted, deleted);
    },
  };
}
