import type { StoreApi } from 'zustand/vanilla';
import type { OpenRoom } from '../core/session/state';
import { createForward, type Forward } from './actions/forward';
import { createMediaHistory, type MediaHistory } from './actions/mediaHistory';
import { createMessageActions, type MessageActions } from './actions/messageActions';
import { createRoomActions, type RoomActions } from './actions/roomActions';
import type { ChatContext } from './context';
import { type Attachments, createAttachments } from './files/attachments';
import type { LoadOrder } from './files/loadOrder';
import { createNoteChain, type NoteChain } from './files/noteChain';
import { createPhotos, type Photos } from './files/photos';
import { createMarks, type Marks } from './list/marks';
import { createMessageList, type MessageList } from './list/messageList';
import { createFollow, type Follow } from './list/scrollFollow';
import { createSearch, type Search } from './list/search';
import { type Composer, createComposer } from './writing/composer';
import { draftOf } from './writing/drafts';
import { createTransferQueue, type TransferQueue } from './writing/transferQueue';
import { createTransfers, type Transfers } from './writing/transfers';

/** Everything about one room that is open or was: one for each, as long as somebody is signed in. */
export interface Conversation {
  readonly roomId: string;
  readonly list: MessageList;
  readonly follow: Follow;
  readonly marks: StoreApi<Marks>;
  readonly composer: Composer;
  readonly transfers: Transfers;
  /** The lines of the upload banner. */
  readonly uploads: Pick<TransferQueue, 'store' | 'cancel'>;
  readonly forward: Forward;
  readonly attachments: Attachments;
  readonly notes: NoteChain;
  readonly photos: Photos;
  readonly actions: MessageActions;
  readonly search: Search;
  readonly media: MediaHistory;
  readonly roomActions: RoomActions;
}

/** The side that only the chat itself uses. */
export interface OwnedConversation extends Conversation {
  show(open: OpenRoom | null): void;
  messageDeleted(messageId: string): void;
  /** Its screen closes: what was only tapped, opened or about to play ends; what is on its way goes on. */
  leave(): void;
  /** The room is gone, or the person. */
  end(): void;
}

export function createConversation(context: ChatContext, roomId: string, order: LoadOrder): OwnedConversation {
  const draft = draftOf(context.session.drafts, roomId);
  const list = createMessageList(context);
  const marks = createMarks();
  const follow = createFollow(context, list, marks);
  const queue = createTransferQueue(context);
  const isEditing = (): boolean => composer.store.getState().edited !== null;
  const transfers = createTransfers(context, roomId, draft, queue, isEditing);
  const composer = createComposer(context, roomId, draft, transfers);
  const search = createSearch(list, marks, follow.reveal);
  const getMessages = () => list.store.getState().messages;
  const attachments = createAttachments(context, order);
  const notes = createNoteChain(context, { kind: 'chat', roomId, getMessages, reveal: follow.reveal });
  const photos = createPhotos(context, getMessages);

  return {
    roomId,
    list,
    follow,
    marks,
    composer,
    transfers,
    uploads: queue,
    forward: createForward(context, queue),
    attachments,
    notes,
    photos,
    actions: createMessageActions(context, roomId),
    search,
    media: createMediaHistory(context, roomId, list),
    roomActions: createRoomActions(context, roomId),

    show: list.show,
    messageDeleted: composer.messageDeleted,
    leave: () => {
      composer.leave();
      search.close();
      attachments.leave();
      notes.cancelPending();
      photos.close();
    },
    end: () => {
      composer.end();
      transfers.end();
    },
  };
}
