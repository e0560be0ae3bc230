import type { Message, WireMessage } from '../../../../protocol/records';
import { Failure } from '../../failure';
import type { SessionCore } from '../context';
import { isLooking } from '../events/messageEvents';
import { replayOnOpenRoom } from '../events/replay';
import type { Session } from '../session';
import type { OpenRoom } from '../state';
import { mergeNewestPage, mergeOlderPage, type Page } from './pages';
import { readMessage, readMessages } from './reading';

const PAGE_SIZE = 50;
const READ_PAUSE_MS = 300;
/** The most that the server gives at once. */
const MAX_PAGE_SIZE = 200;
const BEFORE_ALL = { id: '', createdAt: 0 };

export interface OpenRoomActions
  extends Pick<
    Session,
    'setOpenRoom' | 'reloadOpenRoom' | 'loadOlderMessages' | 'loadMessages' | 'fetchSingleMessage' | 'markAsRead'
  > {
  /** Loads what may have been missed, then marks it read. */
  catchUp(): Promise<void>;
  /** From now on messages may be missed. */
  loseTrack(): void;
  /** Nobody looks at the open room any more. */
  lookAway(): void;
}

export function createOpenRoomActions(core: SessionCore): OpenRoomActions {
  const { surroundings, store, channel, journal } = core;
  /** Rooms whose reading was reported just now, and whether more was read since. */
  const pausing = new Map<string, boolean>();
  let requests = 0;
  let answered = 0;

  const patchOpen = (roomId: string, patch: (open: OpenRoom) => OpenRoom) =>
    store.setState(({ open }) => (open?.roomId === roomId ? { open: patch(open) } : {}));

  const loadMessages: Session['loadMessages'] = async (roomId, { limit = PAGE_SIZE, before, beforeId } = {}) => {
    const query = new URLSearchParams({ limit: String(limit) });
    if (before !== undefined) query.set('before', String(before));
    if (beforeId) query.set('beforeId', beforeId);
    const answer = await surroundings.server.apiFetch<{ messages?: WireMessage[]; hasMore?: boolean }>(
      `/api/rooms/${encodeURIComponent(roomId)}/messages?${query}`,
    );
    // Without the list, an answer would look like an empty chat.
    if (!Array.isArray(answer.messages)) throw new Failure('Не удалось загрузить сообщения');
    return { messages: await readMessages(core, roomId, answer.messages), hasMore: answer.hasMore === true };
  };

  /** `merge` puts the page into the open room; what happened while it was loading is repeated on it. */
  const loadPage = (roomId: string, load: () => Promise<Page>, merge: (open: OpenRoom, page: Page) => OpenRoom) =>
    journal.during(async (since) => {
      const page = await load();
      const userId = store.getState().user?.id ?? '';
      patchOpen(roomId, (open) => replayOnOpenRoom(merge(open, page), since, userId));
    });

  const markAsRead = (roomId: string) => {
    const { user, rooms } = store.getState();
    if (!channel.connected() || !user || !surroundings.visibility.isForeground()) return;
    tellRead(roomId);
    const last = rooms.find(({ id }) => id === roomId)?.lastMessage;
    void core.apply({ kind: 'messages:read', roomId, readerId: user.id, readAt: last?.createdAt ?? 0 });
  };

  /** Each reader's word goes to every member: in a lively group, one for each message would drown everything else. */
  const tellRead = (roomId: string) => {
    const isPausing = pausing.has(roomId);
    pausing.set(roomId, isPausing);
    if (isPausing) return;
    sayRead(roomId);
    surroundings.clock.after(READ_PAUSE_MS, () => {
      const isOwed = pausing.get(roomId);
      pausing.delete(roomId);
      if (isOwed) tellRead(roomId);
    });
  };

  const sayRead = (roomId: string) => {
    const userId = store.getState().user?.id;
    if (userId) channel.connected()?.emit('messages:read', { roomId, userId });
  };

  /** What comes from now on is unread, so what was read must be said at once. */
  const lookAway = () => {
    for (const [roomId, isOwed] of pausing) {
      pausing.set(roomId, false);
      if (isOwed) sayRead(roomId);
    }
  };

  /** Loads the newest page, tries a failed one again, and marks what is there now as read. */
  const loadNewest = async (roomId: string, { limit = PAGE_SIZE, replacesAll = false, isOpening = false } = {}) => {
    const request = ++requests;
    patchOpen(roomId, (open) => (open.phase === 'failed' ? { ...open, phase: 'loading' } : open));
    try {
      await loadPage(
        roomId,
        () => loadMessages(roomId, { limit }),
        (open, page) => {
          if (request < answered) return open;
          answered = request;
          return mergeNewestPage(open, page, { replacesAll });
        },
      );
    } catch {
      const fail = (open: OpenRoom): OpenRoom => (open.phase === 'loading' ? { ...open, phase: 'failed' } : open);
      if (request === requests) patchOpen(roomId, fail);
      return;
    }
    if (!channel.connected()) loseTrack();
    const { isForeground, isFocused } = surroundings.visibility;
    const isSeen = isOpening || isLooking(core.getPolicy(), { isForeground: isForeground(), isFocused: isFocused() });
    if (isSeen && store.getState().open?.roomId === roomId) markAsRead(roomId);
  };

  const loseTrack = () =>
    store.setState(({ open }) =>
      open && !open.missingAfter ? { open: { ...open, missingAfter: placeOf(open.messages.at(-1)) } } : {},
    );

  return {
    loadMessages,
    markAsRead,
    loseTrack,
    lookAway,

    setOpenRoom: (roomId) => {
      const { open } = store.getState();
      if ((open?.roomId ?? null) === roomId) return;
      lookAway();
      if (!roomId) return store.setState({ open: null });
      store.setState({ open: { roomId, messages: [], phase: 'loading', hasMore: false, loadingOlder: false } });
      channel.connected()?.emit('room:join_socket', { roomId });
      void loadNewest(roomId, { isOpening: true });
    },

    reloadOpenRoom: async () => {
      const { open } = store.getState();
      if (!open) return;
      const limit = Math.min(Math.max(open.messages.length, PAGE_SIZE), MAX_PAGE_SIZE);
      await loadNewest(open.roomId, { limit, replacesAll: true });
    },

    catchUp: async () => {
      const { open } = store.getState();
      if (open) await loadNewest(open.roomId);
    },

    loadOlderMessages: async () => {
      const { open } = store.getState();
      const oldest = open?.messages[0];
      if (!open || !oldest || !open.hasMore || open.loadingOlder || open.phase !== 'ready') return;
      const { roomId } = open;
      patchOpen(roomId, (current) => ({ ...current, loadingOlder: true }));
      try {
        await loadPage(
          roomId,
          () => loadMessages(roomId, { before: oldest.createdAt, beforeId: oldest.id }),
          // Meanwhile the list may have been replaced, and the page would leave a gap.
          (current, page) => (current.messages[0]?.id === oldest.id ? mergeOlderPage(current, page) : current),
        );
      } catch {
        throw new Failure('Не удалось загрузить ранние сообщения');
      } finally {
        patchOpen(roomId, (current) => ({ ...current, loadingOlder: false }));
      }
    },

    fetchSingleMessage: async (roomId, messageId) => {
      try {
        const { message } = await surroundings.server.apiFetch<{ message?: WireMessage }>(
          `/api/rooms/${encodeURIComponent(roomId)}/messages/${encodeURIComponent(messageId)}`,
        );
        return message ? await readMessage(core, message) : null;
      } catch {
        return null;
      }
    },
  };
}

function placeOf(message: Message | undefined) {
  return message ? { id: message.id, createdAt: message.createdAt } : BEFORE_ALL;
}
