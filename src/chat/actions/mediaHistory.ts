/*
 * Keeps the shared media of one room sorted into photos, videos, notes and other files. Depending
 * on the policy, open() either mirrors the conversation's message list or loads a page of its own
 * and then follows live changes and reconnects. Both ways end in show(), which replaces the raw
 * messages and the sorted lists together; the helpers for notes and photos read the same raw
 * messages. Closing cancels answers still on the way and drops the subscriptions.
 */
import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Message } from '../../../protocol/records';
import { changeMessages, type LoadedMessages } from '../../core/session/events/openMessages';
import { replayOnMessages } from '../../core/session/events/replay';
import { createJournal } from '../../core/session/journal';
import { onReconnect } from '../../core/session/onReconnect';
import type { MessageChange } from '../../core/session/session';
import type { Phase } from '../../core/session/sessionState';
import { createLatest } from '../../core/tools/latest';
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
  // Keeps texts and stickers too, since later changes are applied to it. It is replaced as a
  // whole, so the helpers below take a getter rather than the value.
  let loaded: LoadedMessages = { roomId, messages: [], hasMore: false };
  /** Answers for an earlier opening are ignored. */
  const visits = createLatest();
  const notes = createNoteChain(context, { kind: 'history', roomId, getMessages: () => loaded.messages });
  const photos = createPhotos(context, () => loaded.messages);
  const journal = createJournal<{ event: MessageChange }>();
  const ownId = () => session.store.getState().user?.id ?? '';

  const show = (next: LoadedMessages) => {
    loaded = next;
    store.setState({ phase: 'ready', ...sortMedia(next.messages) });
  };
  const load = async () => {
    const { isLatest } = visits.join();
    // A reload behind lists already shown leaves them at ready, so they don't fall back to
    // loading.
    store.setState(({ phase }) => ({ phase: phase === 'ready' ? phase : 'loading' }));
    try {
      await journal.during(async (since) => {
        const page = await session.loadMessages(roomId, { limit: HISTORY_LIMIT });
        // Changes that came during the request may be absent from the page, so they are replayed
        // on it before it is shown.
        if (isLatest()) show(replayOnMessages({ ...page, roomId }, since, ownId()));
      });
    } catch {
      // A failed reload leaves the earlier lists standing.
      if (isLatest() && store.getState().phase !== 'ready') store.setState({ phase: 'failed' });
    }
  };
  const followChange = (event: MessageChange) => {
    // Noted before the phase check, or a change arriving during the first load would be lost to
    // the replay.
    journal.note({ event });
    // Before the first page, a live message would look like the whole history.
    if (store.getState().phase !== 'ready') return;
    const changed = changeMessages(loaded, event, ownId());
    // The same object back means there is nothing to sort again.
    if (changed !== loaded) show(changed);
  };
  const showLoaded = () => {
    const { phase, messages, hasMore } = list.store.getState();
    if (phase === 'ready') show({ roomId, messages: [...messages], hasMore });
    else store.setState({ phase });
  };
  const followLoaded = () => {
    // The subscription reports only later changes, so the present state is taken over first.
    showLoaded();
    return [list.store.subscribe(showLoaded)];
  };
  const followLatest = () => {
    // The answer is handled after an await at the earliest, so the subscriptions below are in
    // place before it.
    void load();
    return [session.onMessageChange(followChange), onReconnect(session, () => void load())];
  };

  return {
    store,
    notes,
    photos,
    open: () => {
      visits.begin();
      const subscriptions = getPolicy().mediaFrom === 'loaded' ? followLoaded() : followLatest();
      return () => {
        // Keeps a load that ends after closing from touching the store.
        visits.cancel();
        for (const unsubscribe of subscriptions) unsubscribe();
        notes.cancelPending();
        photos.close();
      };
    },
    retry: () => void (getPolicy().mediaFrom === 'loaded' ? list.retry() : load()),
  };
}
