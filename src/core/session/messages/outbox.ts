import type { Message, OutgoingMessage, WireMessage } from '../../../../protocol/records';
import { createAbortError, Failure, mayPass, ServerRefusal } from '../../failure';
import type { DraftStore } from '../drafts';
import type { EventChannel } from '../environment';
import type { SessionCore } from '../sessionContext';
import { findRoom } from '../sessionState';
import { MAX_PAGE_SIZE } from './pagination';
import { type UnsentText, unsentTexts } from './unsentTexts';

/** Somebody changed the room's key while the message was on its way: it has to be sealed again. */
export class OutdatedKey extends Failure {}

export const NOT_SENT = 'Не удалось отправить сообщение';

/** A text as it was typed, for the draft that it returns to. */
export interface TypedText {
  text: string;
  replyTo: Message | null;
  writtenAt: number;
}

/** Messages on their way, until it is certain that the server has them. */
export interface Outbox {
  /**
   * Settles with the acknowledgement, or once silence counts as success. Whatever turns out later is repaired:
   * a typed text returns to its draft with a notice, anything else goes out again.
   */
  send(channel: EventChannel, message: OutgoingMessage, typed: TypedText | null, signal?: AbortSignal): Promise<void>;
  /** Keeps a typed text that has to wait, even if the client goes away. */
  hold(roomId: string, typed: TypedText): HeldText;
  /** A message came back from the server: it has arrived, whatever became of the answer. */
  noteArrival(message: WireMessage): void;
  /** Answers of the lost connection will never come. */
  connectionLost(): void;
  /** After each connect: finds out what became of the messages without an answer, and tries until it knows. */
  settle(): void;
  /** Takes up what pages left behind that have gone; null lays everything aside without erasing it. */
  load(userId: string | null): void;
  /** Logout: nothing of the person stays on the device. */
  erase(): void;
}

export interface HeldText {
  /** It is on its way now. */
  release(): void;
  giveBack(reason: string): void;
}

interface Entry {
  roomId: string;
  typed: TypedText | null;
  /** Identifies this message in the server's history. Absent until it has been sent. */
  mark?: string;
  /** To send it again; a text of an earlier run only returns to its draft. */
  message?: OutgoingMessage;
  /** The room's newest message when it left. */
  after: number;
  isLost: boolean;
}

export function createOutbox(core: SessionCore, drafts: DraftStore): Outbox {
  const { environment, store } = core;
  const { storage, pages } = environment;
  const entries = new Set<Entry>();

  const save = () => {
    const userId = store.getState().user?.id;
    if (!userId) return;
    const stored = unsentTexts(storage, userId);
    const others = stored.load().filter(({ page }) => page !== pages.own);
    const unsent = [...entries].flatMap(({ roomId, typed, mark, after }): UnsentText[] =>
      typed ? [{ roomId, text: typed.text, mark, after, page: pages.own }] : [],
    );
    stored.save([...others, ...unsent]);
  };
  const add = (entry: Entry) => {
    entries.add(entry);
    if (entry.typed) save();
    return entry;
  };
  const drop = (entry: Entry) => {
    if (entries.delete(entry) && entry.typed) save();
  };
  const newestIn = (roomId: string) => findRoom(store.getState(), roomId)?.lastMessage?.createdAt ?? 0;

  const giveBack = (entry: Entry, reason: string) => {
    drop(entry);
    if (entry.typed) drafts.giveBack(entry.roomId, entry.typed.text, entry.typed.replyTo, entry.typed.writtenAt);
    core.notice(reason);
  };

  const send: Outbox['send'] = async (channel, message, typed, signal) => {
    const { acknowledgementTimeoutMs, needsExplicitOk, cancelsSentMessages, texts } = core.getPolicy();
    if (signal?.aborted) throw createAbortError(texts.cancelled);
    const { roomId } = message;
    const entry = add({ roomId, typed, mark: markOf(message), message, after: newestIn(roomId), isLost: false });
    return new Promise((resolve, reject) => {
      let isAwaited = true;
      const cancelTimer = environment.clock.after(acknowledgementTimeoutMs, () => {
        isAwaited = false;
        resolve();
      });
      const cancel = () => {
        if (!isAwaited) return;
        cancelTimer();
        drop(entry);
        reject(createAbortError(texts.cancelled));
      };
      if (cancelsSentMessages) signal?.addEventListener('abort', cancel, { once: true });
      const onAcknowledgement = (answer: { ok?: boolean; error?: string; isKeyOutdated?: boolean } | undefined) => {
        cancelTimer();
        const isRefused = answer && (needsExplicitOk ? answer.ok !== true : answer.ok === false);
        if (!entries.has(entry) || !isRefused) {
          drop(entry);
          return resolve();
        }
        const reason = answer.error || NOT_SENT;
        if (!isAwaited) return giveBack(entry, reason);
        drop(entry);
        reject(answer.isKeyOutdated ? new OutdatedKey(reason) : new Failure(reason));
      };
      // Fails when the connection breaks: then only the server's history can tell.
      channel.emitWithAck('message:send', message).then(onAcknowledgement, () => undefined);
    });
  };

  /** Looks for the marks in the room's history, back to where it stood when the messages left. */
  const findArrived = async (roomId: string, lost: Entry[]): Promise<Set<string>> => {
    const arrived = new Set<string>();
    const after = Math.min(...lost.map((entry) => entry.after));
    let before = '';
    for (;;) {
      const { messages = [], hasMore } = await environment.server.apiFetch<{
        messages?: WireMessage[];
        hasMore?: boolean;
      }>(`/api/rooms/${encodeURIComponent(roomId)}/messages?limit=${MAX_PAGE_SIZE}${before}`);
      for (const message of messages) arrived.add(markOf(message));
      const oldest = messages[0];
      if (!oldest || !hasMore || oldest.createdAt <= after) return arrived;
      before = `&before=${oldest.createdAt}&beforeId=${encodeURIComponent(oldest.id)}`;
    }
  };

  const settleRoom = async (roomId: string, lost: Entry[]) => {
    try {
      const arrived = await findArrived(roomId, lost);
      for (const entry of lost) {
        if (!entries.has(entry)) continue;
        const channel = core.channel.connected();
        if (arrived.has(entry.mark ?? '')) drop(entry);
        else if (entry.typed || !entry.message) giveBack(entry, NOT_SENT);
        else if (channel) {
          drop(entry);
          // Nobody could seal it again here.
          send(channel, { ...entry.message, needsNewestKey: false }, null).catch((error: Failure) =>
            core.notice(error.message),
          );
        }
      }
    } catch (error) {
      if (mayPass(error) || !(error instanceof ServerRefusal)) throw error;
      // No longer a member: there is no draft to return to.
      const isRoomGone = error.status === 403 || error.status === 404;
      for (const entry of lost.filter((candidate) => entries.has(candidate))) {
        if (isRoomGone) drop(entry);
        else giveBack(entry, NOT_SENT);
      }
      if (isRoomGone) core.notice(NOT_SENT);
    }
  };

  const settleAll = async () => {
    const lost = [...entries].filter(({ isLost }) => isLost);
    const roomIds = new Set(lost.map(({ roomId }) => roomId));
    await Promise.all(
      [...roomIds].map((roomId) =>
        settleRoom(
          roomId,
          lost.filter((entry) => entry.roomId === roomId),
        ),
      ),
    );
  };

  const settle = () => void core.retries.run('unsent texts', settleAll);

  /** What a page left behind when it went. */
  const takeUp = (userId: string, gone: string | undefined) => {
    const stored = unsentTexts(storage, userId);
    const texts = stored.load();
    for (const { roomId, text, mark, after, page } of texts) {
      const typed = { text, replyTo: null, writtenAt: 0 };
      if (page === gone) entries.add({ roomId, typed, mark, after, isLost: true });
    }
    stored.save(texts.filter(({ page }) => page !== gone));
    save();
    // These never left. What became of the others is known once there is a connection.
    for (const entry of [...entries]) if (entry.isLost && !entry.mark) giveBack(entry, NOT_SENT);
    if (core.channel.connected()) settle();
  };

  return {
    send,
    settle,
    hold: (roomId, typed) => {
      const entry = add({ roomId, typed, after: newestIn(roomId), isLost: false });
      return { release: () => drop(entry), giveBack: (reason) => giveBack(entry, reason) };
    },
    noteArrival: (message) => {
      if (message.senderId !== store.getState().user?.id) return;
      for (const entry of entries) if (entry.mark === markOf(message)) drop(entry);
    },
    connectionLost: () => {
      for (const entry of entries) if (entry.mark) entry.isLost = true;
    },
    load: (userId) => {
      entries.clear();
      if (!userId) return;
      const texts = unsentTexts(storage, userId).load();
      for (const page of new Set(texts.map((text) => text.page))) {
        if (!page || page === pages.own) takeUp(userId, page);
        // An open page still sends its texts itself.
        else void pages.gone(page).then(() => store.getState().user?.id === userId && takeUp(userId, page));
      }
    },
    erase: () => {
      const userId = store.getState().user?.id;
      entries.clear();
      if (userId) unsentTexts(storage, userId).remove();
    },
  };
}

/** Sealed texts and uploaded files never repeat. */
function markOf({ fileUrl, text }: Pick<OutgoingMessage, 'fileUrl' | 'text'>): string {
  return fileUrl || text;
}
