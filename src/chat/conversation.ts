/*
 * Builds the parts that one room's screen works with and ties their lifetimes together. The
 * message list is at the centre: scrolling, search, the note chain, the viewer and the media
 * history are all given access to it, while the composer and the transfers share the room's draft.
 * `show` hands the open room to the list and the composer, `leave` ends what belongs to a visit,
 * and `end` closes the writing side.
 */
import type { StoreApi } from 'zustand/vanilla';
import type { OpenRoom } from '../core/session/sessionState';
import { createForward, type Forward } from './actions/forward';
import { createMediaHistory, type MediaHistory } from './actions/mediaHistory';
import { createMessageActions, type MessageActions } from './actions/messageActions';
import { createRoomActions, type RoomActions } from './actions/roomActions';
import type { ChatContext } from './chatContext';
import { type Attachments, createAttachments } from './files/attachments';
import type { LoadQueue } from './files/loadQueue';
import { createNoteChain, type NoteChain } from './files/noteChain';
import { createPhotos, type Photos } from './files/photos';
import type { PictureSizes } from './files/pictureSizes';
import { createStickerOffer, type StickerOffer } from './files/stickerOffer';
import { createMarks, type Marks } from './list/marks';
import { createMessageList, type MessageList } from './list/messageList';
import { createFollow, type Follow } from './list/scrollFollow';
import { createSearch, type Search } from './list/search';
import { type Composer, createComposer } from './writing/composer';
import { createDialogs, type Dialogs } from './writing/dialogs';
import { draftOf } from './writing/roomDraft';
import { createTransfers, type Transfers } from './writing/transfers';

/** The state and operations of one room. Created when it is first opened, kept until logout or the room's removal. */
export interface Conversation {
  readonly roomId: string;
  readonly list: MessageList;
  readonly follow: Follow;
  readonly marks: StoreApi<Marks>;
  readonly composer: Composer;
  readonly transfers: Transfers;
  readonly dialogs: Dialogs;
  readonly forward: Forward;
  readonly attachments: Attachments;
  readonly notes: NoteChain;
  readonly photos: Photos;
  readonly stickerOffer: StickerOffer;
  readonly actions: MessageActions;
  readonly search: Search;
  /**
   * Has a note chain and a viewer of its own, apart from `notes` and `photos` here. The function
   * returned by its `open` closes them, not `leave`.
   */
  readonly media: MediaHistory;
  readonly roomActions: RoomActions;
}

/** The lifecycle, which only `Chat` drives. */
export interface OwnedConversation extends Conversation {
  show(open: OpenRoom | null): void;
  /** Its screen closes: the search, the viewer and pending playback end. Uploads and everything unfinished stay. */
  leave(): void;
  /** The room was removed, or the user signed out. */
  end(): void;
}

/** What all rooms share. */
export interface SharedFiles {
  /**
   * With one queue for all rooms, its limit of four loads at once holds across them.
   */
  loadQueue: LoadQueue;
  /**
   * Transfers and attachments must get the same instance: a size measured while sending is then
   * found when the message appears.
   */
  pictureSizes: PictureSizes;
}

export function createConversation(
  context: ChatContext,
  roomId: string,
  { loadQueue, pictureSizes }: SharedFiles,
): OwnedConversation {
  const draft = draftOf(context.session.drafts, roomId);
  const list = createMessageList(context);
  const marks = createMarks();
  const follow = createFollow(context, list, marks, roomId);
  // Transfers and composer need each other, so this reads `composer` only when called. A call
  // while `createTransfers` is still running would throw, since the constant below has no value
  // yet.
  const isEditing = (): boolean => composer.store.getState().edited !== null;
  const transfers = createTransfers(context, roomId, draft, pictureSizes, isEditing);
  const dialogs = createDialogs();
  const composer = createComposer(context, roomId, draft, transfers);
  const search = createSearch(list, marks, follow.reveal);
  // Reads the store at each call, so the note chain and the viewer work with the current messages
  // and not with those from creation.
  const getMessages = () => list.store.getState().messages;
  const attachments = createAttachments(context, loadQueue, pictureSizes);
  // `reveal` scrolls to a pending note, whose player can then mount and start it.
  const notes = createNoteChain(context, { kind: 'chat', roomId, getMessages, reveal: follow.reveal });
  const photos = createPhotos(context, getMessages);
  const stickerOffer = createStickerOffer(context);

  return {
    roomId,
    list,
    follow,
    marks,
    composer,
    transfers,
    dialogs,
    forward: createForward(context, roomId),
    attachments,
    notes,
    photos,
    stickerOffer,
    actions: createMessageActions(context, roomId),
    search,
    media: createMediaHistory(context, roomId, list),
    roomActions: createRoomActions(context, roomId),

    show: (open) => {
      list.show(open);
      composer.show(open);
    },
    // Transfers are left out on purpose of the visit's end: uploads go on. Emptying the
    // attachments' `wanted` means that a large file isn't shown by itself at the next visit.
    leave: () => {
      follow.leave();
      composer.leave();
      dialogs.leave();
      search.close();
      attachments.leave();
      notes.cancelPending();
      photos.close();
      stickerOffer.leave();
    },
    // Doesn't include `leave`: the search, the viewer and a pending note are not touched here.
    end: () => {
      composer.end();
      transfers.end();
      stickerOffer.close();
    },
  };
}
