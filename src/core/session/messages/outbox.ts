import { normalizeMessage } from '../../../../protocol/message';
import type { Message, OutgoingMessage, ReplyRef, WireMessage } from '../../../../protocol/records';
import { createAbortError, Failure, failureText, mayPass, ServerRefusal } from '../../failure';
import { createKeyedMutex } from '../../tools/mutex';
import type { DraftStore } from '../drafts';
import type { EventChannel } from '../environment';
import { epochOf } from '../keys/recordSecrets';
import type { SessionCore } from '../sessionContext';
import { findRoom } from '../sessionState';
import { findArrived, isSame } from './arrivedMessages';
import { createPendingUploads, type PendingUploads } from './pendingUploads';
import { sealText } from './sealing';
import { createStoredOutbox, type StoredOutbox } from './storedOutbox';
import { describeUnsent, type UnsentMessage } from './unsentMessages';

const NOT_SENT = 'Не удалось отправить сообщение';
const KEY_CHANGED = 'Ключ шифрования чата сменился, отправьте ещё раз';
/** Somebody may change the room's key just when a message arrives, but not for ever. */
const MAX_KEY_REFUSALS = 3;

export type Outgoing = Pick<UnsentMessage, 'roomId' | 'text' | 'options' | 'message' | 'writtenAt'>;

/** Whatever somebody has sent, until it is certain that the server has it. It lies on the device meanwhile. */
export interface Outbox
  extends Pick<PendingUploads, 'expectFile'>,
    Pick<StoredOutbox, 'flush' | 'followOtherPages' | 'leaveBehind'> {
  /**
   * Settles with the server's answer, or once silence counts as success; without a connection as soon as the message
   * is ready to leave. From then on it goes out by itself, and if it can't, a typed text returns to its draft with a notice.
   */
  send(outgoing: Outgoing, options?: { signal?: AbortSignal }): Promise<void>;
  /** A message came back from the server: it has arrived, whatever became of the answer. */
  noteArrival(message: WireMessage): void;
  /** Answers of the lost connection will never come. */
  connectionLost(): void;
  /** Once the rooms are up to date again: finds out what has arrived, and sends the rest. */
  settle(): void;
  /** Takes up what pages left behind that have gone; null lays everything aside without erasing it. */
  load(userId: string | null): void;
}

interface Entry {
  unsent: UnsentMessage;
  /** `lost`: it left, but the connection broke before the answer. */
  phase: 'waiting' | 'sent' | 'lost';
  keyRefusals: number;
  /** Tells the caller how it ended, as long as there is one. */
  settleCaller?(error?: unknown): void;
}

export function createOutbox(core: SessionCore, drafts: DraftStore): Outbox {
  const { environment, store, channel } = core;
  const { clock } = environment;
  const uploads = createPendingUploads(clock);
  const inRoomOrder = createKeyedMutex<string>();
  const entries = new Set<Entry>();
  /** The rooms were loaded since the last connect. */
  let knowsRooms = false;

  /** Those that nobody waits for any more: their senders took them for sent. */
  const countUnsent = () => {
    const unsentCount = [...entries].filter(({ settleCaller }) => !settleCaller).length;
    // Every screen looks at each new state.
    if (unsentCount !== store.getState().unsentCount) store.setState({ unsentCount });
  };

  const stored = createStoredOutbox(core, {
    own: () => [...entries].map(({ unsent }) => unsent),
    takeUp: (left) => {
      for (const unsent of left) add(unsent, 'lost');
      countUnsent();
      if (knowsRooms) deliverAll();
    },
  });
  const add = (unsent: UnsentMessage, phase: Entry['phase']) => {
    const entry: Entry = { unsent, phase, keyRefusals: 0 };
    entries.add(entry);
    return entry;
  };
  const drop = (entry: Entry) => {
    if (!entries.delete(entry)) return;
    stored.saveSoon();
    countUnsent();
    const { roomId } = entry.unsent;
    if (entriesIn(roomId, 'waiting').length > 0) deliverSoon(roomId);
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
    const { roomId, roomName, text, options, writtenAt } = entry.unsent;
    if (text !== undefined && isTyped(entry.unsent)) {
      const quoted = quotedMessage(roomId, options?.replyTo);
      // In turn: the room's draft goes when somebody is removed, and an event of that may still be at work.
      void core.inRoomOrder(roomId, () => drafts.giveBack(roomId, text, quoted, writtenAt));
    }
    const name = findRoom(store.getState(), roomId)?.displayName ?? roomName;
    const isOpen = store.getState().open?.roomId === roomId;
    core.notice(describeUnsent(isOpen ? undefined : name, failureText(error, NOT_SENT)));
  };

  /** When they change, nobody can read what was sealed before. */
  const directKeysOf = (roomId: string) => {
    const { user } = store.getState();
    const room = findRoom(store.getState(), roomId);
    return room?.type === 'dm' ? `${user?.publicKeyJwk} ${room.dmPeer?.publicKeyJwk}` : undefined;
  };

  const seal = async (entry: Entry) => {
    const { roomId, text, options } = entry.unsent;
    const directKeys = directKeysOf(roomId);
    try {
      if (text === undefined) throw new Failure(KEY_CHANGED);
      entry.unsent = { ...entry.unsent, message: await sealText(core, roomId, text, options), directKeys };
      stored.saveSoon();
    } catch (error) {
      fail(entry, error);
    }
  };

  /** The members of a group still have its old keys: a file stays as it was uploaded. */
  const needsSealing = ({ roomId, text, message, directKeys }: UnsentMessage) => {
    const room = findRoom(store.getState(), roomId);
    if (!message || !room) return !message;
    if (room.type === 'dm') return directKeysOf(roomId) !== directKeys;
    return text !== undefined && epochOf(room) !== message.keyEpoch;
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

  const settleLost = async (roomId: string) => {
    const lost = entriesIn(roomId, 'lost');
    if (lost.length === 0) return;
    const arrived = await findArrived(environment.server, roomId, lost).catch((error) => {
      if (mayPass(error) || !(error instanceof ServerRefusal)) throw error;
      // Somebody who was removed can't look any more. The server takes none of them twice, or refuses them.
      return new Set<Entry>();
    });
    for (const entry of lost) {
      if (arrived.has(entry)) arrive(entry);
      else entry.phase = 'waiting';
    }
  };

  /** Null as well for a direct chat until the rooms are known: the other person may have new keys. Groups refuse old ones. */
  const connectedTo = (roomId: string) => {
    const { type = 'dm' } = findRoom(store.getState(), roomId) ?? {};
    return knowsRooms || type !== 'dm' ? channel.connected() : null;
  };

  /** A text with an old key is refused, and goes out again: until it is answered, one with a newer key must wait. */
  const mayOvertake = ({ roomId, message }: UnsentMessage) =>
    entriesIn(roomId, 'sent').some(({ unsent }) => unsent.message?.keyEpoch !== message?.keyEpoch);

  const deliver = async (roomId: string) => {
    if (connectedTo(roomId)) await settleLost(roomId);
    // Also those that are refused while the rooms load: they were written before whatever comes next.
    if (entriesIn(roomId, 'waiting').some(({ keyRefusals }) => keyRefusals > 0)) await core.loadRooms();
    for (const entry of entriesIn(roomId, 'waiting')) if (needsSealing(entry.unsent)) await seal(entry);
    if (connectedTo(roomId)) await uploads.before(roomId, entriesIn(roomId, 'waiting').at(-1)?.unsent.writtenAt);

    // The connection may have broken meanwhile, and come back: what was lost then is looked for next, and goes first.
    const connected = entriesIn(roomId, 'lost').length === 0 ? connectedTo(roomId) : null;
    for (const entry of entriesIn(roomId, 'waiting')) {
      // Written a moment ago, or the key has changed since.
      if (!entry.unsent.message || needsSealing(entry.unsent)) return deliverSoon(roomId);
      if (mayOvertake(entry.unsent)) return;
      if (connected) transmit(connected, entry, entry.unsent.message);
      else entry.settleCaller?.();
    }
  };

  const deliverSoon = (roomId: string) =>
    void core.retries.run(`messages to ${roomId}`, () => inRoomOrder(roomId, () => deliver(roomId)));

  const deliverAll = () => {
    for (const roomId of new Set([...entries].map(({ unsent }) => unsent.roomId))) deliverSoon(roomId);
  };

  const send: Outbox['send'] = async (outgoing, { signal } = {}) => {
    const { acknowledgementTimeoutMs, cancelsSentMessages, texts } = core.getPolicy();
    if (signal?.aborted) throw createAbortError(texts.cancelled);
    const { roomId } = outgoing;
    const room = findRoom(store.getState(), roomId);
    const after = room?.lastMessage?.createdAt ?? 0;
    const directKeys = directKeysOf(roomId);
    const entry = add({ ...outgoing, roomName: room?.displayName, directKeys, after }, 'waiting');
    stored.saveSoon();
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

  return {
    send,
    settle: () => {
      if (!store.getState().user || !channel.connected()) return;
      knowsRooms = true;
      uploads.renewPatience();
      stored.followOtherPages();
      deliverAll();
    },
    expectFile: uploads.expectFile,
    noteArrival: (message) => {
      if (message.senderId !== store.getState().user?.id) return;
      for (const entry of entries) if (isSame(entry.unsent, message)) arrive(entry);
    },
    connectionLost: () => {
      knowsRooms = false;
      for (const entry of entries) if (entry.phase === 'sent') entry.phase = 'lost';
    },
    flush: stored.flush,
    load: (userId) => {
      if (!userId) stored.flush();
      entries.clear();
      if (userId) stored.load(userId);
    },
    followOtherPages: stored.followOtherPages,
    leaveBehind: stored.leaveBehind,
  };
}

/** What somebody wrote into the composer: the only thing that a draft can hold. */
export function isTyped({ options = {} }: Pick<UnsentMessage, 'options'>): boolean {
  return !options.forwardedFrom && !options.pollData && (options.type ?? 'text') === 'text';
}

/** As much of it as a draft shows. */
function quotedMessage(roomId: string, quoted: ReplyRef | undefined): Message | null {
  return quoted ? normalizeMessage({ ...quoted, roomId, senderDisplayName: quoted.senderName }) : null;
}
