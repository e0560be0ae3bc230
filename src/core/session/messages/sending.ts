import type { OutgoingMessage } from '../../../../protocol/records';
import { createAbortError, failureText, Unreachable } from '../../failure';
import { createKeyedMutex } from '../../tools/mutex';
import type { EventChannel } from '../environment';
import type { SendTextOptions, Session } from '../session';
import type { SessionCore } from '../sessionContext';
import { type HeldText, NOT_SENT, type Outbox, OutdatedKey, type TypedText } from './outbox';
import { refuseTooLong, requireRoom, requireRoomKey, sealFields } from './sealing';

/** Whenever the room's key has just changed. */
const MAX_REPEATS = 3;

export interface Sending extends Pick<Session, 'sendText'> {
  /** After a connect: sends the texts that waited for it, before anything typed since. */
  releaseHeld(roomsLoaded: Promise<void>): void;
  /** Logout. */
  forgetHeld(): void;
}

interface Outgoing {
  roomId: string;
  text: string;
  options: SendTextOptions;
  typed: TypedText | null;
  repeats: number;
}

/** The server refused it because the room has a newer key. */
interface Refused {
  outgoing: Outgoing;
  kept: HeldText | null;
  resolve(answer?: Promise<void>): void;
  reject(error: unknown): void;
}

interface Held {
  roomId: string;
  typed: TypedText;
  options: SendTextOptions;
  kept: HeldText;
}

export function createSending(core: SessionCore, outbox: Outbox): Sending {
  const { store, channel } = core;
  /** Texts leave in the order in which they were written, however long each takes to seal. */
  const inRoomOrder = createKeyedMutex<string>();
  let held: Held[] = [];
  /** The connection is back, and these wait in the queue for their turn. */
  const leaving = new Set<Held>();
  const refused = new Set<Refused>();

  const seal = async (roomId: string, text: string, options: SendTextOptions): Promise<OutgoingMessage> => {
    const room = requireRoom(core, roomId);
    const fields = await sealFields(core, await requireRoomKey(core, room), text, options);
    const senderId = store.getState().user?.id ?? '';
    return { roomId, senderId, type: options.type ?? 'text', ...fields, needsNewestKey: true };
  };

  const sendText: Session['sendText'] = async (roomId, text, options = {}) => {
    refuseTooLong(text);
    const policy = core.getPolicy();
    const isTyped = !options.forwardedFrom && !options.pollData && (options.type ?? 'text') === 'text';
    const writtenAt = core.environment.clock.now();
    const typed: TypedText | null = isTyped ? { text, replyTo: findQuoted(core, options), writtenAt } : null;

    if (!channel.connected() && !(typed && policy.holdsTexts)) {
      if (typed || !policy.waitsForConnection) throw new Unreachable(policy.texts.notConnected);
      await channel.waitForSocket(options.signal);
    }
    const { answer } = await inRoomOrder(roomId, () => dispatch({ roomId, text, options, typed, repeats: 0 }));
    await answer;
  };

  /** The answer comes in a record: a bare promise would keep the next text waiting for the acknowledgement. */
  const dispatch = async (outgoing: Outgoing): Promise<{ answer?: Promise<void> }> => {
    const { roomId, text, options, typed } = outgoing;
    const message = await seal(roomId, text, options);
    const connected = channel.connected();
    // If the connection returned while this text was sealed, those that waited for it stand behind it in the queue.
    const isAhead = typed !== null && [...leaving].some((earlier) => earlier.roomId === roomId);
    if (connected && !isAhead) return { answer: transmit(connected, message, outgoing) };
    const { holdsTexts, texts } = core.getPolicy();
    if (!typed || !(holdsTexts || isAhead)) throw new Unreachable(texts.notConnected);
    const waiting = { roomId, typed, options, kept: outbox.hold(roomId, typed) };
    if (isAhead) release(waiting);
    else held.push(waiting);
    return {};
  };

  const transmit = (connected: EventChannel, message: OutgoingMessage, outgoing: Outgoing): Promise<void> =>
    outbox.send(connected, message, outgoing.typed, outgoing.options.signal).catch((error) => {
      if (!(error instanceof OutdatedKey) || outgoing.repeats === MAX_REPEATS) throw error;
      return sendWithNewKey({ ...outgoing, repeats: outgoing.repeats + 1 });
    });

  /** Meanwhile the text stays on the device, and later texts queue behind it. */
  const sendWithNewKey = (outgoing: Outgoing) =>
    new Promise<void>((resolve, reject) => {
      const { roomId, typed } = outgoing;
      const kept = typed && outbox.hold(roomId, typed);
      refused.add({ outgoing, kept, resolve, reject });
      void inRoomOrder(roomId, () => resendRefused(roomId));
    });

  /** Also those that are refused while the rooms load: they were written before whatever waits in the queue. */
  const resendRefused = async (roomId: string) => {
    const due = () => [...refused].filter(({ outgoing }) => outgoing.roomId === roomId);
    if (due().length > 0) await core.reloadRooms();
    for (const text of due()) {
      if (!refused.delete(text)) continue;
      await dispatch(text.outgoing).then(({ answer }) => text.resolve(answer), text.reject);
      text.kept?.release();
    }
  };

  /** Sealed afresh: the room may have another key by now. */
  const sendHeld = async (text: Held) => {
    const message = await seal(text.roomId, text.typed.text, text.options);
    const connected = channel.connected();
    if (!connected) return void held.push(text);
    text.kept.release();
    // Its caller has long had an answer, so nothing cancels it any more.
    const options = { ...text.options, signal: undefined };
    const outgoing = { roomId: text.roomId, text: text.typed.text, options, typed: text.typed, repeats: 0 };
    transmit(connected, message, outgoing).catch((error) => {
      // After a logout there is no draft to return to.
      if (store.getState().user?.id === message.senderId) text.kept.giveBack(failureText(error, NOT_SENT));
    });
  };

  const release = (text: Held, roomsLoaded = Promise.resolve()) => {
    leaving.add(text);
    const takeTurn = async () => {
      await roomsLoaded;
      leaving.delete(text);
      await sendHeld(text);
    };
    inRoomOrder(text.roomId, takeTurn).catch((error) => text.kept.giveBack(failureText(error, NOT_SENT)));
  };

  return {
    sendText,
    releaseHeld: (roomsLoaded) => {
      const due = held;
      held = [];
      for (const text of due) release(text, roomsLoaded);
    },
    forgetHeld: () => {
      held = [];
      leaving.clear();
      for (const { reject } of refused) reject(createAbortError());
      refused.clear();
    },
  };
}

function findQuoted({ store }: SessionCore, { replyTo }: SendTextOptions) {
  return store.getState().open?.messages.find(({ id }) => id === replyTo?.id) ?? null;
}
