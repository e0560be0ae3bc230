import type { OutgoingMessage } from '../../../../protocol/records';
import { Failure, failureText } from '../../failure';
import type { SessionCore } from '../context';
import { createRoomQueue } from '../events/roomQueue';
import type { SendTextOptions, Session } from '../session';
import { type HeldText, NOT_SENT, type Outbox, OutdatedKey, type TypedText } from './outbox';
import { refuseTooLong, requireKey, requireRoom, sealFields } from './sealing';

/** Whenever the room's key has just changed. */
const MAX_REPEATS = 3;

export interface Sending extends Pick<Session, 'sendText'> {
  /** After a connect: sends the texts that waited for it, before anything typed since. */
  releaseHeld(roomsLoaded: Promise<void>): void;
  /** Logout. */
  forgetHeld(): void;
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
  const line = createRoomQueue();
  let held: Held[] = [];

  const seal = async (roomId: string, text: string, options: SendTextOptions): Promise<OutgoingMessage> => {
    const room = requireRoom(core, roomId);
    const fields = await sealFields(core, await requireKey(core, room), text, options);
    const senderId = store.getState().user?.id ?? '';
    return { roomId, senderId, type: options.type ?? 'text', ...fields, needsNewestKey: true };
  };

  const sendText: Session['sendText'] = async (roomId, text, options = {}) => {
    for (let repeats = 0; ; repeats += 1) {
      try {
        return await sendOnce(roomId, text, options);
      } catch (error) {
        if (!(error instanceof OutdatedKey) || repeats === MAX_REPEATS) throw error;
      }
      await core.reloadRooms();
    }
  };

  const sendOnce = async (roomId: string, text: string, options: SendTextOptions) => {
    refuseTooLong(text);
    const policy = core.getPolicy();
    const isTyped = !options.forwardedFrom && !options.pollData && (options.type ?? 'text') === 'text';
    const typed: TypedText | null = isTyped ? { text, replyTo: findQuoted(core, options) } : null;
    const mayWait = typed !== null && policy.holdsTexts;

    if (!channel.connected() && !mayWait) {
      if (typed || !policy.waitsForConnection) throw new Failure(policy.texts.notConnected);
      await channel.waitForConnection(options.signal);
    }
    const { answer } = await line.run(roomId, async () => {
      const message = await seal(roomId, text, options);
      const connected = channel.connected();
      // In a record, since a bare promise would keep the next text waiting for the server's word.
      if (connected) return { answer: outbox.send(connected, message, typed, options.signal) };
      if (!typed || !mayWait) throw new Failure(policy.texts.notConnected);
      held.push({ roomId, typed, options, kept: outbox.hold(roomId, typed) });
      return { answer: undefined };
    });
    await answer;
  };

  /** Sealed afresh: the room may have another key by now. */
  const sendHeld = async (text: Held) => {
    const message = await seal(text.roomId, text.typed.text, text.options);
    const connected = channel.connected();
    if (!connected) return void held.push(text);
    text.kept.release();
    outbox.send(connected, message, text.typed).catch((error) => text.kept.giveBack(failureText(error, NOT_SENT)));
  };

  return {
    sendText,
    releaseHeld: (roomsLoaded) => {
      const due = held;
      held = [];
      for (const text of due) {
        line
          .run(text.roomId, () => roomsLoaded.then(() => sendHeld(text)))
          .catch((error) => text.kept.giveBack(failureText(error, NOT_SENT)));
      }
    },
    forgetHeld: () => {
      held = [];
    },
  };
}

function findQuoted({ store }: SessionCore, { replyTo }: SendTextOptions) {
  return store.getState().open?.messages.find(({ id }) => id === replyTo?.id) ?? null;
}
