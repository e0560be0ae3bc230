import type { Message, OutgoingMessage, WireMessage } from '../../../../protocol/records';
import { createAbortError, Failure, failureText, mayPass, ServerRefusal } from '../../failure';
import { createKeyedMutex } from '../../tools/mutex';
import type { DraftStore } from '../drafts';
import type { EventChannel } from '../environment';
import { epochOf } from '../keys/recordSecrets';
import type { SessionCore } from '../sessionContext';
import { findRoom } from '../sessionState';
import { createPendingUploads, type PendingUploads } from './pendingUploads';
import { sealText } from './sealing';
import { describeUnsent, type UnsentMessage, unsentMessages } from './unsentMessages';

const NOT_SENT = 'Не удалось отправить сообщение';
const PAGE_SIZE = 50;
/** Somebody may change the room's key just when a message arrives, but not for ever. */
const MAX_KEY_REFUSALS = 3;

export type Outgoing = Pick<UnsentMessage, 'roomId' | 'text' | 'options' | 'message' | 'writtenAt'>;

interface SendOptions {
  signal?: AbortSignal;
  /** The quoted message, for the draft to which a text returns. */
  quoted?: Message | null;
}

/** Whatever somebody has sent, until it is certain that the server has it. It lies on the device meanwhile. */
export interface Outbox extends Pick<PendingUploads, 'expectFile'> {
  /**
   * Settles with the server's answer, or once silence counts as success; without a connection as soon as the message
   * is ready to leave. From then on it goes out by itself, and if it can't, a typed text returns to its draft with a notice.
   */
  send(outgoing: Outgoing, options?: SendOptions): Promise<void>;
  /** A message came back from the server: it has arrived, whatever became of the answer. */
  noteArrival(message: WireMessage): void;
  /** Answers of the lost connection will never come. */
  connectionLost(): void;
  /** After each connect: finds out what has arrived, and sends the rest. */
  settle(): void;
  /** Takes up what pages left behind that have gone; null lays everything aside without erasing it. */
  load(userId: string | null): void;
  /** Logout: nothing of the person stays on the device. */
  erase(): void;
}

interface Entry {
  unsent: UnsentMessage;
  /** `lost`: it left, but the connection broke before the answer. */
  phase: 'waiting' | 'sent' | 'lost';
  quoted: Message | null;
  keyRefusals: number;
  /** Tells the caller how it ended, as long as there is one. */
  settleCaller?(error?: unknown): void;
}

export function createOutbox(core: SessionCore, drafts: DraftStore): Outbox {
  const { environment, store, channel } = core;
  const { storage, pages, clock } = environment;
  const uploads = createPendingUploads(clock);
  const inRoomOrder = createKeyedMutex<string>();
  const entries = new Set<Entry>();

  /** Those that nobody waits for any more: their senders took them for sent. */
  const countUnsent = () =>
    store.setState({ unsentCount: [...entries].filter(({ settleCaller }) => !settleCaller).length });

  const save = () => {
    const userId = store.getState().user?.id;
    if (!userId) return;
    const stored = unsentMessages(storage, userId);
    const others = stored.load().filter(({ page }) => page !== pages.own);
    stored.save([...others, ...[...entries].map(({ unsent }) => ({ ...unsent, page: pages.own }))]);
  };
  const add = (unsent: UnsentMessage, phase: Entry['phase'], quoted: Message | null = null) => {
    const entry: Entry = { unsent, phase, quoted, keyRefusals: 0 };
    entries.add(entry);
    return entry;
  };
  const drop = (entry: Entry) => {
    if (!entries.delete(entry)) return;
    save();
    countUnsent();
  };
  /** In the order in which they were written. */
  const entriesIn = (roomId: string, phase: Entry['phase']) =>
    [...entries]
      .filter((entry) => entry.phase === phase && entry.unsent.roomId === roomId)
      .sort((a, b) => a.unsent.writtenAt - b.unsent.writtenAt);

  const arrive = (entry: Entry) => {
    drop(entry);
    entry.settleCaller?.();
  };

  const fail = (entry: Entry, error: unknown) => {
    if (!entries.has(entry)) return;
    drop(entry);
    // Whoever waits for the answer still has what was sent.
    if (entry.settleCaller) return entry.settleCaller(error);
    const { roomId, roomName, text, writtenAt } = entry.unsent;
    if (text !== undefined && isTyped(entry.unsent)) drafts.giveBack(roomId, text, entry.quoted, writtenAt);
    const isOpen = store.getState().open?.roomId === roomId;
    core.notice(describeUnsent(isOpen ? undefined : roomName, failureText(error, NOT_SENT)));
  };

  const seal = async (entry: Entry) => {
    const { roomId, text = '', options } = entry.unsent;
    const peerKey = findRoom(store.getState(), roomId)?.dmPeer?.publicKeyJwk;
    try {
      entry.unsent = { ...entry.unsent, message: await sealText(core, roomId, text, options), peerKey };
      if (entries.has(entry)) save();
    } catch (error) {
      fail(entry, error);
    }
  };

  /** Files keep the key with which they were uploaded. */
  const needsSealing = ({ roomId, text, message, peerKey }: UnsentMessage) => {
    if (text === undefined) return false;
    const room = findRoom(store.getState(), roomId);
    if (!message || !room) return !message;
    return room.type === 'dm' ? room.dmPeer?.publicKeyJwk !== peerKey : epochOf(room) !== message.keyEpoch;
  };

  const transmit = (connected: EventChannel, entry: Entry, message: OutgoingMessage) => {
    const { needsExplicitOk } = core.getPolicy();
    const onAnswer = (answer: { ok?: boolean; error?: string; isKeyOutdated?: boolean } | undefined) => {
      if (!entries.has(entry)) return;
      const isRefused = answer && (needsExplicitOk ? answer.ok !== true : answer.ok === false);
      if (!isRefused) return arrive(entry);
      if (!answer.isKeyOutdated || entry.keyRefusals === MAX_KEY_REFUSALS) {
        return fail(entry, new Failure(answer.error || NOT_SENT));
      }
      entry.keyRefusals += 1;
      entry.phase = 'waiting';
      deliverSoon(entry.unsent.roomId);
    };
    entry.phase = 'sent';
    // Fails when the connection breaks: then only the server's history can tell.
    connected.emitWithAck('message:send', message).then(onAnswer, () => undefined);
  };

  /** Looks for them in the room's history, back to where it stood when they were written. */
  const findArrived = async (roomId: string, lost: Entry[]): Promise<Set<string>> => {
    const arrived = new Set<string>();
    const after = Math.min(...lost.map(({ unsent }) => unsent.after));
    let before = '';
    for (;;) {
      const { messages = [], hasMore } = await environment.server.apiFetch<{
        messages?: WireMessage[];
        hasMore?: boolean;
      }>(`/api/rooms/${encodeURIComponent(roomId)}/messages?limit=${PAGE_SIZE}${before}`);
      for (const message of messages) arrived.add(markOf(message));
      const oldest = messages[0];
      if (!oldest || !hasMore || oldest.createdAt <= after) return arrived;
      before = `&before=${oldest.createdAt}&beforeId=${encodeURIComponent(oldest.id)}`;
    }
  };

  const settleLost = async (roomId: string) => {
    const lost = entriesIn(roomId, 'lost');
    if (lost.length === 0) return;
    try {
      const arrived = await findArrived(roomId, lost);
      for (const entry of lost) {
        if (arrived.has(markOfUnsent(entry.unsent))) arrive(entry);
        else entry.phase = 'waiting';
      }
    } catch (error) {
      if (mayPass(error) || !(error instanceof ServerRefusal)) throw error;
      for (const entry of lost) fail(entry, error);
    }
  };

  const deliver = async (roomId: string) => {
    if (channel.connected()) await settleLost(roomId);
    // Also those that are refused while the rooms load: they were written before whatever comes next.
    if (entriesIn(roomId, 'waiting').some(({ keyRefusals }) => keyRefusals > 0)) await core.reloadRooms();
    for (const entry of entriesIn(roomId, 'waiting')) if (needsSealing(entry.unsent)) await seal(entry);
    if (channel.connected()) await uploads.before(roomId, entriesIn(roomId, 'waiting').at(-1)?.unsent.writtenAt);

    const connected = channel.connected();
    for (const entry of entriesIn(roomId, 'waiting')) {
      // Written a moment ago. Its own delivery comes next.
      if (!entry.unsent.message) return;
      if (connected) transmit(connected, entry, entry.unsent.message);
      else entry.settleCaller?.();
    }
  };

  const deliverSoon = (roomId: string) =>
    void core.retries.run(`messages to ${roomId}`, () => inRoomOrder(roomId, () => deliver(roomId)));

  const settle = () => {
    uploads.renewPatience();
    for (const roomId of new Set([...entries].map(({ unsent }) => unsent.roomId))) deliverSoon(roomId);
  };

  const send: Outbox['send'] = async (outgoing, { signal, quoted } = {}) => {
    const { acknowledgementTimeoutMs, cancelsSentMessages, texts } = core.getPolicy();
    if (signal?.aborted) throw createAbortError(texts.cancelled);
    const { roomId } = outgoing;
    const room = findRoom(store.getState(), roomId);
    const after = room?.lastMessage?.createdAt ?? 0;
    const entry = add({ ...outgoing, roomName: room?.displayName, after }, 'waiting', quoted);
    save();
    const outcome = new Promise<void>((resolve, reject) => {
      entry.settleCaller = (error) => {
        entry.settleCaller = undefined;
        cancelTimer();
        countUnsent();
        if (error) reject(error);
        else resolve();
      };
      const cancelTimer = clock.after(acknowledgementTimeoutMs, () => entry.settleCaller?.());
      const cancel = () => entry.settleCaller && fail(entry, createAbortError(texts.cancelled));
      if (cancelsSentMessages) signal?.addEventListener('abort', cancel, { once: true });
    });
    deliverSoon(roomId);
    return outcome;
  };

  /** What a page left behind when it went. */
  const takeUp = (userId: string, gone: string | undefined) => {
    for (const { page, ...unsent } of unsentMessages(storage, userId).load())
      if (page === gone) add({ ...unsent, writtenAt: unsent.writtenAt ?? 0 }, 'lost');
    const stored = unsentMessages(storage, userId);
    stored.save(stored.load().filter(({ page }) => page !== gone));
    save();
    countUnsent();
    if (channel.connected()) settle();
  };

  return {
    send,
    settle,
    expectFile: uploads.expectFile,
    noteArrival: (message) => {
      if (message.senderId !== store.getState().user?.id) return;
      for (const entry of entries) {
        if (markOfUnsent(entry.unsent) === markOf(message)) arrive(entry);
      }
    },
    connectionLost: () => {
      for (const entry of entries) if (entry.phase === 'sent') entry.phase = 'lost';
    },
    load: (userId) => {
      entries.clear();
      if (!userId) return;
      const stored = unsentMessages(storage, userId).load();
      for (const page of new Set(stored.map((unsent) => unsent.page))) {
        if (!page || page === pages.own) takeUp(userId, page);
        // An open page still sends its messages itself.
        else void pages.gone(page).then(() => store.getState().user?.id === userId && takeUp(userId, page));
      }
    },
    erase: () => {
      const userId = store.getState().user?.id;
      entries.clear();
      if (userId) unsentMessages(storage, userId).remove();
    },
  };
}

/** What somebody wrote into the composer: the only thing that a draft can hold. */
export function isTyped({ options = {} }: Pick<UnsentMessage, 'options'>): boolean {
  return !options.forwardedFrom && !options.pollData && (options.type ?? 'text') === 'text';
}

function markOfUnsent({ message, mark = '' }: UnsentMessage): string {
  return message ? markOf(message) : mark;
}

/** Sealed texts and uploaded files never repeat. */
function markOf({ fileUrl, text }: Pick<OutgoingMessage, 'fileUrl' | 'text'>): string {
  return fileUrl || text;
}
