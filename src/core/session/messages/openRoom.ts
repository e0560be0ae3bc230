import type { Message, WireMessage } from '../../../../protocol/records';
import { readRecord, readText } from '../../../../protocol/untrusted';
import { Failure, isAbortError, ServerRefusal, Unreachable } from '../../failure';
import { createLatest } from '../../tools/latest';
import { isLooking } from '../events/messageEvents';
import { replayOnMessages } from '../events/replay';
import type { Session } from '../session';
import type { SessionCore } from '../sessionContext';
import { findRoom, type OpenRoom } from '../sessionState';
import { decryptMessageForView, decryptMessagesForView } from './decrypting';
import { MAX_PAGE_SIZE, mergeEarlierPage, mergeNewestPage, mergeOlderPage, type Page, reachesBack } from './pagination';

const PAGE_SIZE = 50;
const RECEIPT_THROTTLE_MS = 300;
const GAP_PATIENCE_MS = 3000;
const BEFORE_ALL = { id: '', createdAt: 0 };

type PageOptions = Parameters<Session['loadMessages']>[1];

export interface OpenRoomActions
  extends Pick<
    Session,
    | 'setOpenRoom'
    | 'setOpenRoomHidden'
    | 'reloadOpenRoom'
    | 'loadOlderMessages'
    | 'loadMessages'
    | 'fetchSingleMessage'
    | 'isMessageDeleted'
    | 'markAsRead'
  > {
  /** Loads what may have been missed, then marks it read. */
  catchUp(): Promise<void>;
  /** From now on messages may be missed. */
  loseTrack(): void;
  /** Sends the owed read receipts: for when nobody looks at the open room any more. */
  flushReceipts(): void;
}

export function createOpenRoomActions(core: SessionCore): OpenRoomActions {
  const { environment, store, channel, journal } = core;
  /** Rooms whose read receipts are throttled, and whether one more is owed when the throttle ends. */
  const owedReceipts = new Map<string, boolean>();
  const newestPages = createLatest();
  /** Its pages end with it: on a slow line they would hold up those of the next room. */
  let visit = new AbortController();
  /** All messages of this room are to be read again: it may have new keys. */
  let outdatedRoomId: string | null = null;
  /** Older messages than the newest page may have changed while the connection was away. */
  let isPastOutdated = false;

  const patchOpen = (roomId: string, patch: (open: OpenRoom) => OpenRoom) =>
    store.setState(({ open }) => (open?.roomId === roomId ? { open: patch(open) } : {}));

  /** At most so many: where messages are long, a page ends earlier. */
  const requestPage = async (
    roomId: string,
    { limit = PAGE_SIZE, before, beforeId, signal }: PageOptions = {},
  ): Promise<Page> => {
    const query = new URLSearchParams({ limit: String(limit) });
    if (before !== undefined) query.set('before', String(before));
    if (beforeId) query.set('beforeId', beforeId);
    const answer = await environment.server.apiFetch<{ messages?: WireMessage[]; hasMore?: boolean }>(
      `/api/rooms/${encodeURIComponent(roomId)}/messages?${query}`,
      undefined,
      'GET',
      signal,
    );
    // Without the list, an answer would look like an empty chat.
    if (!Array.isArray(answer.messages)) throw new Failure('Не удалось загрузить сообщения');
    const wires = answer.messages.filter((entry) => readText(readRecord(entry)?.id));
    return { messages: await decryptMessagesForView(core, roomId, wires), hasMore: answer.hasMore === true };
  };

  /** Goes on until there are as many as wanted, or enough. */
  const loadMessages = async (
    roomId: string,
    { limit = PAGE_SIZE, ...options }: PageOptions = {},
    isEnough = (_: Page) => false,
  ): Promise<Page> => {
    let page = await requestPage(roomId, { limit, ...options });
    while (page.hasMore && page.messages.length < limit && !isEnough(page)) {
      const [first] = page.messages;
      if (!first) break;
      const place = { before: first.createdAt, beforeId: first.id, signal: options.signal };
      const older = await requestPage(roomId, { limit: limit - page.messages.length, ...place });
      if (older.messages.length === 0) break;
      page = { messages: [...older.messages, ...page.messages], hasMore: older.hasMore };
    }
    return page;
  };

  const requestMessage = (roomId: string, messageId: string) =>
    environment.server.apiFetch<{ message?: WireMessage }>(
      `/api/rooms/${encodeURIComponent(roomId)}/messages/${encodeURIComponent(messageId)}`,
    );

  /** `merge` puts the page into the open room; what happened while it was loading is repeated on it. */
  const loadPage = (roomId: string, load: () => Promise<Page>, merge: (open: OpenRoom, page: Page) => OpenRoom) =>
    journal.during(async (since) => {
      const page = await load();
      const userId = store.getState().user?.id ?? '';
      patchOpen(roomId, (open) => replayOnMessages(merge(open, page), since, userId));
      return page.messages[0];
    });

  const isWatched = () => {
    const { isForeground, isFocused } = environment.visibility;
    return isLooking(core.getPolicy(), { isForeground: isForeground(), isFocused: isFocused() });
  };

  const markAsRead = (roomId: string) => {
    const { user, open } = store.getState();
    if (!channel.connected() || !user || !environment.visibility.isForeground()) return;
    if (open?.roomId === roomId && open.isHidden) return;
    sendReceiptThrottled(roomId);
    // Also that of a call, which is seen in its room.
    environment.closeNotifications((subject) => subject.roomId === roomId);
    const last = findRoom(store.getState(), roomId)?.lastMessage;
    void core.apply({ kind: 'messages:read', roomId, readerId: user.id, readAt: last?.createdAt ?? 0 });
  };

  /** A read receipt goes to every member: in a lively group, one for each message would flood the channel. */
  const sendReceiptThrottled = (roomId: string) => {
    const isThrottled = owedReceipts.has(roomId);
    owedReceipts.set(roomId, isThrottled);
    if (isThrottled) return;
    sendReceipt(roomId);
    environment.clock.after(RECEIPT_THROTTLE_MS, () => {
      const isOwed = owedReceipts.get(roomId);
      owedReceipts.delete(roomId);
      if (isOwed) sendReceiptThrottled(roomId);
    });
  };

  const sendReceipt = (roomId: string) => {
    const userId = store.getState().user?.id;
    if (userId) channel.connected()?.emit('messages:read', { roomId, userId });
  };

  /** A later receipt would also cover messages that arrive unseen, so the owed ones go out now. */
  const flushReceipts = () => {
    for (const [roomId, isOwed] of owedReceipts) {
      owedReceipts.set(roomId, false);
      if (isOwed) sendReceipt(roomId);
    }
  };

  /** Loads the newest page until it is there, and marks what is there then as read. Settles with the first try. */
  const loadNewest = (roomId: string, { isOpening = false } = {}): Promise<void> => {
    patchOpen(roomId, (open) => (open.phase === 'failed' ? { ...open, phase: 'loading' } : open));
    let isFirstTry = true;
    const load = async () => {
      // Whoever opened the room may have turned to something else by a later try.
      const isOpened = isOpening && isFirstTry;
      isFirstTry = false;
      const { open } = store.getState();
      if (open?.roomId !== roomId) return;
      const first = await fetchNewest(open);
      if (!channel.connected()) loseTrack();
      if ((isOpened || isWatched()) && store.getState().open?.roomId === roomId) markAsRead(roomId);
      if (isPastOutdated) await refreshPast(roomId, first);
    };
    return core.retries.run('messages', load).catch(() => undefined);
  };

  /**
   * For somebody who has gone back in the history: some more messages may close the gap, which keeps the place. The
   * newest ones matter more, so they don't wait long for it.
   */
  const closeGap = async (open: OpenRoom, page: Page): Promise<Page> => {
    const [first] = page.messages;
    if (open.messages.length <= PAGE_SIZE || !first || !page.hasMore || reachesBack(open, page)) return page;
    const place = { before: first.createdAt, beforeId: first.id, signal: visit.signal };
    const join = (older: Page) => mergeOlderPage({ ...open, ...page }, older);
    const closesGap = (older: Page) => reachesBack(open, join(older));
    const older = await Promise.race([
      loadMessages(open.roomId, { limit: MAX_PAGE_SIZE, ...place }, closesGap).catch(() => null),
      new Promise<null>((resolve) => environment.clock.after(GAP_PATIENCE_MS, () => resolve(null))),
    ]);
    return older && closesGap(older) ? join(older) : page;
  };

  /** For somebody who has gone back in the history: everything before this message, as far as it is loaded. */
  const refreshPast = async (roomId: string, first: Message | undefined) => {
    const refresh = newestPages.join();
    let left = Number.POSITIVE_INFINITY;
    for (let end = first; end && refresh.isLatest(); ) {
      const { id: beforeId, createdAt: before } = end;
      const { open } = store.getState();
      const count = open?.roomId === roomId ? open.messages.findIndex(({ id }) => id === beforeId) : 0;
      // A server that gives the same page again would be asked for ever.
      if (count <= 0 || count >= left) break;
      left = count;
      const limit = Math.min(count, MAX_PAGE_SIZE);
      end = await loadPage(
        roomId,
        () => requestPage(roomId, { limit, before, beforeId, signal: visit.signal }),
        (current, page) => (refresh.isLatest() ? mergeEarlierPage(current, page, beforeId) : current),
      );
    }
    if (refresh.isLatest()) isPastOutdated = false;
  };

  /** Returns the first message of the page. */
  const fetchNewest = async (open: OpenRoom) => {
    const { roomId, messages } = open;
    if (open.missingAfter) isPastOutdated = true;
    const request = newestPages.begin();
    const replacesAll = outdatedRoomId === roomId;
    const limit = Math.min(Math.max(messages.length, PAGE_SIZE), MAX_PAGE_SIZE);
    const load = async () => {
      if (replacesAll) return loadMessages(roomId, { limit, signal: visit.signal });
      return closeGap(open, await requestPage(roomId, { signal: visit.signal }));
    };
    const merge = (current: OpenRoom, page: Page) => {
      if (!request.accept()) return current;
      if (replacesAll) outdatedRoomId = null;
      return mergeNewestPage(current, page, { replacesAll });
    };
    try {
      return await loadPage(roomId, load, merge);
    } catch (error) {
      if (replacesAll) outdatedRoomId = roomId;
      const fail = (open: OpenRoom): OpenRoom => (open.phase === 'loading' ? { ...open, phase: 'failed' } : open);
      if (request.isLatest()) patchOpen(roomId, fail);
      throw error;
    }
  };

  const loseTrack = () =>
    store.setState(({ open }) =>
      open && !open.missingAfter ? { open: { ...open, missingAfter: placeOf(open.messages.at(-1)) } } : {},
    );

  return {
    loadMessages: (roomId, options) => loadMessages(roomId, options),
    markAsRead,
    loseTrack,
    flushReceipts,

    setOpenRoom: (roomId) => {
      const { open } = store.getState();
      if ((open?.roomId ?? null) === roomId) return;
      flushReceipts();
      visit.abort();
      visit = new AbortController();
      if (!roomId) return store.setState({ open: null });
      store.setState({ open: { roomId, messages: [], phase: 'loading', hasMore: false, loadingOlder: false } });
      channel.connected()?.emit('room:join_socket', { roomId });
      void loadNewest(roomId, { isOpening: true });
    },

    setOpenRoomHidden: (isHidden) => {
      const { open } = store.getState();
      if (!open || isHidden === Boolean(open.isHidden)) return;
      store.setState({ open: { ...open, isHidden } });
      if (isHidden) flushReceipts();
      else if (open.phase === 'ready' && !open.missingAfter && isWatched()) markAsRead(open.roomId);
    },

    reloadOpenRoom: async () => {
      const { open } = store.getState();
      if (!open) return;
      outdatedRoomId = open.roomId;
      await loadNewest(open.roomId);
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
          () => requestPage(roomId, { before: oldest.createdAt, beforeId: oldest.id, signal: visit.signal }),
          // Meanwhile the list may have been replaced, and the page would leave a gap.
          (current, page) => (current.messages[0]?.id === oldest.id ? mergeOlderPage(current, page) : current),
        );
      } catch (error) {
        if (isAbortError(error)) throw error;
        const text = 'Не удалось загрузить ранние сообщения';
        throw error instanceof Unreachable ? new Unreachable(text) : new Failure(text);
      } finally {
        patchOpen(roomId, (current) => ({ ...current, loadingOlder: false }));
      }
    },

    fetchSingleMessage: async (roomId, messageId) => {
      try {
        const { message } = await requestMessage(roomId, messageId);
        return message ? await decryptMessageForView(core, message) : null;
      } catch {
        return null;
      }
    },

    isMessageDeleted: (roomId, messageId) =>
      requestMessage(roomId, messageId).then(
        () => false,
        (error) => error instanceof ServerRefusal && error.status === 404 && error.hasReason,
      ),
  };
}

function placeOf(message: Message | undefined) {
  return message ? { id: message.id, createdAt: message.createdAt } : BEFORE_ALL;
}
