import { LONGEST_ABSENCE_MS } from '../../../../protocol/limits';
import { normalizeMessage } from '../../../../protocol/message';
import type { Message, OutgoingMessage, ReplyRef, WireMessage } from '../../../../protocol/records';
import { createAbortError, Failure, failureText, isAbortError, mayPass, ServerRefusal } from '../../failure';
import { createListeners } from '../../tools/listeners';
import { createKeyedMutex } from '../../tools/mutex';
import type { DraftStore } from '../drafts';
import type { EventChannel } from '../environment';
import { onReconnect } from '../onReconnect';
import type { SessionCore } from '../sessionContext';
import { findRoom } from '../sessionState';
import { findArrived, isSame } from './arrivedMessages';
import { directKeysOf, mayBeRefusedAlone, needsSealing } from './outdatedKeys';
import { createPendingUploads, type ExpectedFile } from './pendingUploads';
import { sealText } from './sealing';
import { createStoredOutbox, type StoredOutbox } from './storedOutbox';
import { describeUnsent, type UnsentMessage } from './unsentMessages';
import { createWritingTime } from './writingTime';

const NOT_SENT = 'Не удалось отправить сообщение';
const KEY_CHANGED = 'Ключ шифрования чата сменился, отправьте ещё раз';
const TOO_OLD = 'Прошло больше 30 дней. Если нужно, отправьте ещё раз';
/** Somebody may change the room's key just when a message arrives, but not for ever. */
const MAX_KEY_REFUSALS = 3;

export type Outgoing = Pick<UnsentMessage, 'roomId' | 'text' | 'options' | 'message'> & {
  /** Of a file, which was expected. */
  writtenAt?: number;
};

/** Whatever somebody has sent, until it is certain that the server has it. It lies on the device meanwhile. */
export interface Outbox extends Pick<StoredOutbox, 'flush' | 'followOtherPages' | 'leaveBehind'> {
  /** To be called as soon as somebody sends a file: it gets its place among the other messages. */
  expectFile(roomId: string, size: number): ExpectedFile;
  /** Whether the other person of a direct chat may have got new keys during an outage. */
  mayLackKeys(roomId: string): boolean;
  /** Calls back when none does any more. Gives the unsubscribe. */
  onRoomsKnown(run: () => void): () => void;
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
  /**
   * waiting → sent → gone from here, with the server's answer; but back to waiting when only the key was too old.
   * sent → lost when the connection breaks before the answer, and then gone or waiting, as the room's history tells.
   */
  phase: 'waiting' | 'sent' | 'lost';
  keyRefusals: number;
  /** Tells the caller how it ended, as long as there is one. */
  settleCaller?(error?: unknown): void;
}

export function createOutbox(core: SessionCore, drafts: DraftStore): Outbox {
  const { environment, store, channel } = core;
  const { clock } = environment;
  const writingTime = createWritingTime(core);
  const inRoomOrder = createKeyedMutex<string>();
  const entries = new Set<Entry>();
  /** The rooms were loaded since the last connect. */
  let knowsRooms = false;
  const roomsKnown = createListeners<void>();

  /** Files that wait, and messages that nobody waits for any more: their senders took them for sent. */
  const countUnsent = () => {
    const messages = [...entries].filter(({ settleCaller }) => !settleCaller);
    const unsentCount = messages.length + uploads.countWaiting(store.getState().connected);
    // Every screen looks at each new state.
    if (unsentCount !== store.getState().unsentCount) store.setState({ unsentCount });
  };

  const uploads = createPendingUploads(clock, {
    onChange: countUnsent,
    onRelease: (roomId) => deliverWaiting(roomId),
  });
  onReconnect(core, uploads.renewPatience);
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
    deliverWaiting(entry.unsent.roomId);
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
    const { roomId, roomName, text, options, writtenAt } = entry.unsent;
    const giveBack = () => {
      const room = findRoom(store.getState(), roomId);
      const isOpen = room && store.getState().open?.roomId === roomId;
      const description = describeUnsent(
        isOpen ? undefined : (room?.displayName ?? roomName),
        failureText(error, NOT_SENT),
      );
      // Whoever waits for the answer still has what was sent, but not the name of a chat that is gone.
      if (entry.settleCaller) return entry.settleCaller(room || isAbortError(error) ? error : new Failure(description));
      if (text !== undefined && isTyped(entry.unsent)) {
        drafts.giveBack(roomId, text, quotedMessage(roomId, options?.replyTo), writtenAt);
      }
      core.notice(description);
    };
    // In turn: the room and its draft go when somebody is removed, and an event of that may still be at work.
    void core.inRoomOrder(roomId, giveBack);
  };

  const seal = async (entry: Entry) => {
    const { roomId, text, options } = entry.unsent;
    const directKeys = directKeysOf(core, roomId);
    try {
      if (text === undefined) throw new Failure(KEY_CHANGED);
      entry.unsent = { ...entry.unsent, message: await sealText(core, roomId, text, options), directKeys };
      stored.saveSoon();
    } catch (error) {
      fail(entry, error);
    }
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

  /** Until the rooms are known. Groups refuse old keys. */
  const mayLackKeys = (roomId: string) => {
    const { type = 'dm' } = findRoom(store.getState(), roomId) ?? {};
    return !knowsRooms && type === 'dm';
  };
  const connectedTo = (roomId: string) => (mayLackKeys(roomId) ? null : channel.connected());

  const mustWait = ({ roomId, message, writtenAt }: UnsentMessage) =>
    uploads.holdsBack(roomId, writtenAt) ||
    entriesIn(roomId, 'sent').some(({ unsent }) => mayBeRefusedAlone(unsent.message, message));

  const deliver = async (roomId: string) => {
    if (connectedTo(roomId)) await settleLost(roomId);
    // Also those that are refused while the rooms load: they were written before whatever comes next.
    if (entriesIn(roomId, 'waiting').some(({ keyRefusals }) => keyRefusals > 0)) await core.loadRooms();
    for (const entry of entriesIn(roomId, 'waiting')) if (needsSealing(core, entry.unsent)) await seal(entry);

    // The connection may have broken meanwhile, and come back: what was lost then is looked for next, and goes first.
    const connected = entriesIn(roomId, 'lost').length === 0 ? connectedTo(roomId) : null;
    for (const entry of entriesIn(roomId, 'waiting')) {
      // Written a moment ago, or the key has changed since.
      if (!entry.unsent.message || needsSealing(core, entry.unsent)) return deliverSoon(roomId);
      if (!connected) entry.settleCaller?.();
      else if (isForgotten(entry.unsent, clock.now())) fail(entry, new Failure(TOO_OLD));
      else if (mustWait(entry.unsent)) return;
      else transmit(connected, entry, entry.unsent.message);
    }
  };

  const deliverSoon = (roomId: string) =>
    void core.retries.run(`messages to ${roomId}`, () => inRoomOrder(roomId, () => deliver(roomId)));

  const deliverWaiting = (roomId: string) => {
    if (entriesIn(roomId, 'waiting').length > 0) deliverSoon(roomId);
  };

  const deliverAll = () => {
    for (const roomId of new Set([...entries].map(({ unsent }) => unsent.roomId))) deliverSoon(roomId);
  };

  const send: Outbox['send'] = async (outgoing, { signal } = {}) => {
    const { acknowledgementTimeoutMs, cancelsSentMessages, texts } = core.getPolicy();
    if (signal?.aborted) throw createAbortError(texts.cancelled);
    const { roomId } = outgoing;
    const room = findRoom(store.getState(), roomId);
    const after = room?.lastMessage?.createdAt ?? 0;
    const { writtenAt = writingTime() } = outgoing;
    const directKeys = directKeysOf(core, roomId);
    const entry = add({ ...outgoing, writtenAt, roomName: room?.displayName, directKeys, after }, 'waiting');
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
      roomsKnown.emit();
      stored.followOtherPages();
      deliverAll();
    },
    expectFile: (roomId, size) => uploads.expect({ roomId, size, writtenAt: writingTime() }),
    mayLackKeys,
    onRoomsKnown: roomsKnown.add,
    noteArrival: (message) => {
      if (message.senderId !== store.getState().user?.id) return;
      for (const entry of entries) if (isSame(entry.unsent, message)) arrive(entry);
    },
    connectionLost: () => {
      knowsRooms = false;
      for (const entry of entries) if (entry.phase === 'sent') entry.phase = 'lost';
      countUnsent();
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
function isTyped({ options = {} }: Pick<UnsentMessage, 'options'>): boolean {
  return !options.forwardedFrom && !options.pollData && (options.type ?? 'text') === 'text';
}

/** The server remembers only so long what has arrived, and would take it for new. Earlier versions noted no time. */
function isForgotten({ writtenAt, after }: UnsentMessage, now: number): boolean {
  const since = writtenAt || after;
  return since > 0 && now - since > LONGEST_ABSENCE_MS;
}

/** As much of it as a draft shows. */
function quotedMessage(roomId: string, quoted: ReplyRef | undefined): Message | null {
  return quoted ? normalizeMessage({ ...quoted, roomId, senderDisplayName: quoted.senderName }) : null;
}
