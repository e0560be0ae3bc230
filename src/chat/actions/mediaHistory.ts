import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Message } from '../../../protocol/records';
import { comparePlaces, insertMessage } from '../../core/session/messages/messageOrder';
import { onReconnect } from '../../core/session/onReconnect';
import type { MessageChange } from '../../core/session/session';
import type { Phase } from '../../core/session/sessionState';
import { attachmentKind } from '../attachmentKind';
import type { ChatContext } from '../chatContext';
import { createNoteChain, type NoteChain } from '../files/noteChain';
import { createPhotos, type Photos } from '../files/photos';
import type { MessageList } from '../list/messageList';

export interface MediaLists {
  photos: readonly Message[];
  videos: readonly Message[];
  /** Voice notes and round video notes. */
  notes: readonly Message[];
  files: readonly Message[];
}

export interface MediaHistoryState extends MediaLists {
  phase: Phase;
}

/** What was shared in the room, oldest first. */
export interface MediaHistory {
  readonly store: StoreApi<MediaHistoryState>;
  readonly notes: NoteChain;
  readonly photos: Photos;
  /** Loads the lists and keeps them current. Returns the unsubscribe. */
  open(): () => void;
  retry(): void;
}

const HISTORY_LIMIT = 200;
const EMPTY_LISTS: MediaLists = { photos: [], videos: [], notes: [], files: [] };

/** Stickers, texts and polls are in none of the lists. */
function sortMedia(messages: readonly Message[]): MediaLists {
  const lists = { photos: [] as Message[], videos: [] as Message[], notes: [] as Message[], files: [] as Message[] };
  for (const message of messages) {
    if (message.type === 'voice' || message.type === 'video_note') lists.notes.push(message);
    if (message.type !== 'file') continue;
    const kind = attachmentKind(message);
    if (kind === 'picture') lists.photos.push(message);
    else if (kind === 'video') lists.videos.push(message);
    else if (kind !== 'sticker') lists.files.push(message);
  }
  return lists;
}

export function createMediaHistory(context: ChatContext, roomId: string, list: MessageList): MediaHistory {
  const { session, getPolicy } = context;
  const store = createStore<MediaHistoryState>(() => ({ phase: 'loading', ...EMPTY_LISTS }));
  let messages: Message[] = [];
  /** Changes with each opening: answers for an earlier one are ignored. */
  let visit = 0;
  const notes = createNoteChain(context, { kind: 'history', roomId, getMessages: () => messages });
  const photos = createPhotos(context, () => messages);
  /** For each running request, the changes since it was sent: its answer may lack them. */
  const missed = new Set<MessageChange[]>();

  const show = (next: Message[]) => {
    messages = next;
    store.setState({ phase: 'ready', ...sortMedia(next) });
  };
  const load = async () => {
    const current = visit;
    const changes: MessageChange[] = [];
    missed.add(changes);
    store.setState(({ phase }) => ({ phase: phase === 'ready' ? phase : 'loading' }));
    try {
      const page = await session.loadMessages(roomId, { limit: HISTORY_LIMIT });
      if (current === visit) show(changes.reduce((known, change) => applyChange(known, roomId, change), page.messages));
    } catch {
      if (current === visit && store.getState().phase !== 'ready') store.setState({ phase: 'failed' });
    } finally {
      missed.delete(changes);
    }
  };
  const followChange = (change: MessageChange) => {
    for (const changes of missed) changes.push(change);
    // Before the first page, a live message would look like the whole history.
    if (store.getState().phase !== 'ready') return;
    const changed = applyChange(messages, roomId, change);
    if (changed !== messages) show(changed);
  };
  const showLoaded = () => {
    const { phase, messages: loaded } = list.store.getState();
    if (phase === 'ready') show([...loaded]);
    else store.setState({ phase });
  };
  const followLoaded = () => {
    showLoaded();
    return [list.store.subscribe(showLoaded)];
  };
  const followLatest = () => {
    void load();
    return [session.onMessageChange(followChange), onReconnect(session, () => void load())];
  };

  return {
    store,
    notes,
    photos,
    open: () => {
      visit += 1;
      const subscriptions = getPolicy().mediaFrom === 'loaded' ? followLoaded() : followLatest();
      return () => {
        visit += 1;
        for (const unsubscribe of subscriptions) unsubscribe();
        notes.cancelPending();
        photos.close();
      };
    },
    retry: () => void (getPolicy().mediaFrom === 'loaded' ? list.retry() : load()),
  };
}

function applyChange(messages: Message[], roomId: string, change: MessageChange): Message[] {
  if (change.kind === 'new') {
    const { message } = change;
    const isHere = message.roomId === roomId && (!messages[0] || comparePlaces(message, messages[0]) > 0);
    return isHere ? insertMessage(messages, message) : messages;
  }
  if (change.kind === 'updated') return patch(messages, change.message.id, () => change.message);
  if (change.kind === 'deleted') {
    const rest = messages.filter(({ id }) => id !== change.messageId);
    return rest.length < messages.length ? rest : messages;
  }
  if (change.kind === 'listened') return patch(messages, change.messageId, (old) => ({ ...old, isListened: true }));
  return messages;
}

function patch(messages: Message[], messageId: string, change: (old: Message) => Message): Message[] {
  const place = messages.findIndex(({ id }) => id === messageId);
  const old = messages[place];
  return old ? messages.with(place, change(old)) : messages;
}
