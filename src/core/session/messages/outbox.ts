import { createStore, type StoreApi } from 'zustand/vanilla';
import type { OutgoingMessage, WireMessage } from '../../../../protocol/records';
import { createAbortError, Failure, failureText, isAbortError, ServerRefusal } from '../../failure';
import { createKeyedMutex } from '../../tools/mutex';
import type { UploadProgress } from '../../transfer/transfer';
import type { DraftStore } from '../drafts';
import type { EventChannel } from '../environment';
import { mayStillSucceed } from '../retries';
import type { SessionCore } from '../sessionContext';
import { findRoom } from '../sessionState';
import { isFilm, type NewUpload, type ReportProgress, type Upload } from '../upload';
import { findArrived, isSame } from './arrivedMessages';
import { directKeysOf, mayBeRefusedAlone, needsSealing } from './outdatedKeys';
import { sealText } from './sealing';
import { createStoredOutbox, type StoredOutbox } from './storedOutbox';
import { describeUnsent, isForgotten, isTyped, quotedMessage, type UnsentMessage } from './unsentMessages';
import { createWritingTime } from './writingTime';

const NOT_SENT = 'Не удалось отправить сообщение';
const KEY_CHANGED = 'Ключ шифрования чата сменился, отправьте ещё раз';
const ROOM_GONE = 'Вас больше нет в этом чате';
const TOO_OLD = 'Прошло больше 30 дней. Если нужно, отправьте ещё раз';
/** Somebody may change the room's key just when a message arrives, but not for ever. */
const MAX_KEY_REFUSALS = 3;

/** Enough for a few photos, and too short for anybody to wonder where a text has gone. */
const PATIENCE_MS = 10_000;

export interface Outgoing extends Pick<UnsentMessage, 'roomId' | 'text' | 'options'> {
  /** Of a file. */
  upload?: NewUpload;
}

/**
 * Whatever somebody has sent, from that moment until it is certain that the server has it. Files are uploaded first. All
 * else lies on the device meanwhile.
 */
export interface Outbox extends Pick<StoredOutbox, 'flush' | 'followOtherPages' | 'leaveBehind'> {
  /** In the order in which they were sent. What is here ends with the page. */
  readonly uploads: StoreApi<readonly Upload[]>;
  /** Once the rooms were loaded since the last connect. Somebody may have got new keys during the outage. */
  whenRoomsKnown(): Promise<void>;
  /**
   * Settles with the server's answer, or once silence counts as success; without a connection as soon as the message
   * is ready to leave. From then on it goes out by itself, and if it can't, a typed text returns to its draft with a notice.
   */
  send(outgoing: Outgoing, options?: { signal?: AbortSignal }): Promise<void>;
  /** A message came back from the server: it has arrived, whatever became of the answer. */
  noteArrival(message: WireMessage): void;
  /** Answers of the lost connection will never come. */
  connectionLost(): void;
  /** The list of rooms is up to date again, and with it their keys: finds out what has arrived, and sends the rest. */
  roomsKnown(): void;
  /** Takes up what pages left behind that have gone; null lays everything aside without erasing it. */
  load(userId: string | null): void;
}

interface Entry {
  unsent: UnsentMessage;
  /**
   * uploading → waiting → sent → gone from here, with the server's answer; but back to waiting when only the key was too
   * old. sent → lost when the connection breaks before the answer, and then gone or waiting, as the room's history tells.
   */
  phase: 'uploading' | 'waiting' | 'sent' | 'lost';
  /** As long as its sender waits for it. */
  upload?: Upload;
  /** Set while whatever was written after this file waits for it. */
  cancelDelay?(): void;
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
  const awaitingRooms: (() => void)[] = [];
  const uploads = createStore<readonly Upload[]>(() => []);

  /** For the banner: files that get nowhere, and messages that nobody waits for any more. Their senders took them for sent. */
  const isUnsent = ({ phase, upload, settleCaller }: Entry) => {
    if (phase !== 'uploading') return !settleCaller;
    return !store.getState().connected || upload?.progress.phase === 'waiting' || upload?.progress.phase === 'retrying';
  };
  const publish = () => {
    const unsentCount = [...entries].filter(isUnsent).length;
    // Every screen looks at each new state.
    if (unsentCount !== store.getState().unsentCount) store.setState({ unsentCount });
    const running = [...entries].flatMap(({ upload }) => upload ?? []);
    if (running.length + uploads.getState().length > 0) uploads.setState(running, true);
  };

  const stored = createStoredOutbox(core, {
    own: () => [...entries].flatMap(({ phase, unsent }) => (phase === 'uploading' ? [] : unsent)),
    takeUp: (left) => {
      for (const unsent of left) add(unsent, 'lost');
      publish();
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
    publish();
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

  /** Its sender still has the file. */
  const failUpload = (entry: Entry, error: unknown) => {
    drop(entry);
    const { roomId, roomName } = entry.unsent;
    // Whoever is removed from a chat, or has left it, reads what became of the file.
    const isRoomGone = roomName && !findRoom(store.getState(), roomId);
    entry.settleCaller?.(isRoomGone ? new Failure(describeUnsent(roomName, ROOM_GONE)) : error);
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
      if (mayStillSucceed(error) || !(error instanceof ServerRefusal)) throw error;
      // Somebody who was removed can't look any more. All are sent again: the server refuses them, or takes none twice.
      return new Set<Entry>();
    });
    for (const entry of lost) {
      if (arrived.has(entry)) arrive(entry);
      else entry.phase = 'waiting';
    }
  };

  const connectedTo = (roomId: string) => {
    const { type = 'dm' } = findRoom(store.getState(), roomId) ?? {};
    // The other person may have new keys. Groups refuse old ones.
    return knowsRooms || type !== 'dm' ? channel.connected() : null;
  };

  /** For a moment, which begins anew with each connection, whatever is written after a file waits for it. */
  const delayLater = (entry: Entry) => {
    const { roomId } = entry.unsent;
    entry.cancelDelay?.();
    entry.cancelDelay = clock.after(PATIENCE_MS, () => {
      entry.cancelDelay = undefined;
      deliverWaiting(roomId);
    });
  };

  const mustWait = ({ roomId, message, writtenAt }: UnsentMessage) => {
    const isLong = ({ upload }: Entry) => isFilm(upload?.progress.totalBytes ?? 0);
    // Nobody waits for a film, nor for what comes after it. The delay begins anew only once the rooms are known.
    const awaited = entriesIn(roomId, 'uploading').find((entry) => !knowsRooms || entry.cancelDelay || isLong(entry));
    return (
      (awaited && !isLong(awaited) && awaited.unsent.writtenAt < writtenAt) ||
      entriesIn(roomId, 'sent').some(({ unsent }) => mayBeRefusedAlone(unsent.message, message))
    );
  };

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

  const newestIn = (roomId: string) => findRoom(store.getState(), roomId)?.lastMessage?.createdAt ?? 0;

  /** From here on it goes out by itself. */
  const release = (entry: Entry) => {
    entry.phase = 'waiting';
    stored.saveSoon();
    clock.after(core.getPolicy().acknowledgementTimeoutMs, () => entry.settleCaller?.());
    deliverSoon(entry.unsent.roomId);
  };

  const upload = async (entry: Entry, { fileName, size, batch, run }: NewUpload) => {
    let progress: UploadProgress = { percent: 0, loadedBytes: 0, totalBytes: size, phase: 'preparing' };
    const report: ReportProgress = (change) => {
      progress = { ...progress, ...change };
      entry.upload = { fileName, batch, progress };
      publish();
    };
    report(progress);
    delayLater(entry);
    try {
      const message = await run(report);
      if (!entries.has(entry)) return;
      const { roomId } = entry.unsent;
      entry.unsent = { ...entry.unsent, message, directKeys: directKeysOf(core, roomId), after: newestIn(roomId) };
      release(entry);
    } catch (error) {
      failUpload(entry, error);
    }
  };

  const send: Outbox['send'] = async ({ upload: file, ...written }, { signal } = {}) => {
    const { cancelsSentMessages, texts } = core.getPolicy();
    if (signal?.aborted) throw createAbortError(texts.cancelled);
    const { roomId } = written;
    const roomName = findRoom(store.getState(), roomId)?.displayName;
    const unsent = { ...written, roomName, writtenAt: writingTime(), after: newestIn(roomId) };
    const entry = add(unsent, file ? 'uploading' : 'waiting');
    const outcome = new Promise<void>((resolve, reject) => {
      entry.settleCaller = (error) => {
        entry.settleCaller = undefined;
        entry.upload = undefined;
        publish();
        if (error) reject(error);
        else resolve();
      };
    });
    const cancel = () => {
      const error = createAbortError(texts.cancelled);
      if (entry.phase === 'uploading') failUpload(entry, error);
      else if (entry.settleCaller && cancelsSentMessages) fail(entry, error);
    };
    signal?.addEventListener('abort', cancel, { once: true });
    if (file) void upload(entry, file);
    else release(entry);
    return outcome;
  };

  return {
    uploads,
    send,
    roomsKnown: () => {
      if (knowsRooms || !channel.connected()) return;
      knowsRooms = true;
      for (const goOn of awaitingRooms.splice(0)) goOn();
      for (const entry of entries) if (entry.phase === 'uploading') delayLater(entry);
      stored.followOtherPages();
      deliverAll();
    },
    whenRoomsKnown: async () => {
      while (!knowsRooms) await new Promise<void>((resolve) => awaitingRooms.push(resolve));
    },
    noteArrival: (message) => {
      if (message.senderId !== store.getState().user?.id) return;
      for (const entry of entries) if (isSame(entry.unsent, message)) arrive(entry);
    },
    connectionLost: () => {
      knowsRooms = false;
      for (const entry of entries) if (entry.phase === 'sent') entry.phase = 'lost';
      publish();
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
