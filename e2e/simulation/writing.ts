/*
 * Offers deeds that send messages or change those already sent, and keeps the ledger in step with
 * them. A deed that sends first enters its message with `takeDown`, then lets `sending` settle the
 * fate by the outcome. Voting, editing and erasing pick their message from the ledger, whereas
 * reacting, pinning and forwarding start from the last message in the open room. A deed that isn't
 * possible at the moment gives null instead of a function.
 */
import type { PollData } from '../../protocol/records';
import { forwardToRooms } from '../../src/chat/actions/forwardToRooms';
import { compactChat } from '../../src/chat/chatPolicy';
import { createSendBatch } from '../../src/chat/writing/batches';
import { isMessageUnreadable } from '../../src/core/crypto/records';
import { Failure } from '../../src/core/failure';
import { citizenOf, type Deeds, inRoom, type Scene } from './deed';
import { isEntitled } from './entitlement';
import { findOwn, findWritten, numberOf, SECRET_WORD, type Written } from './ledger';
import type { RoomTruth, Seat } from './town';

/** A photo, a voice note and a sticker. */
const FILES = [
  { prefix: '', extension: 'jpg', type: 'file' },
  { prefix: '', extension: 'ogg', type: 'voice' },
  { prefix: 'qel_sticker_', extension: 'webp', type: 'file' },
] as const;

/** What people write, and what becomes of it. */
export const writing = {
  write: inRoom((scene, seat, room) => async () => {
    const { number } = scene.step;
    // Every fifth number gets a long second line, and every third may quote the last open message.
    // So step 15 can do both, and step 4 does neither.
    const text = `${SECRET_WORD} ${number}${number % 5 === 0 ? `\n${'длинно '.repeat(99)}` : ''}`;
    const written = takeDown(scene, seat, room, { texts: [text] });
    const quoted = number % 3 === 0 && lastOpen(seat);
    const replyTo =
      quoted && !isMessageUnreadable(quoted)
        ? { id: quoted.id, senderName: quoted.senderDisplayName, text: quoted.text }
        : undefined;
    await sending(written, seat.session.sendText(room.id, text, { replyTo }));
  }),

  sendFile: inRoom((scene, seat, room) => async () => {
    const { isQuiet, step } = scene;
    const { number } = step;
    // Step 7 sends 350 bytes, step 8 sends 2 MiB and 8 bytes. The number in the size keeps files
    // of different steps different in length.
    const size = number % 8 === 0 ? 2 * 1024 * 1024 + number : 50 * number;
    const bytes = new Uint8Array(size).fill(number);
    // Overwrites the beginning of the filling. The encoded word has to fit into the smallest file,
    // since `set` throws when it runs past the end.
    bytes.set(new TextEncoder().encode(SECRET_WORD));
    const { prefix, extension, type } = FILES[number % FILES.length] ?? FILES[0];
    const file = { name: `${prefix}${SECRET_WORD} ${number}.${extension}`, bytes };
    // The other kinds are entered with an empty text, which `edit` passes over; a photo's caption
    // can be edited.
    const caption = extension === 'jpg' ? `${SECRET_WORD} ${number}` : '';
    const written = takeDown(scene, seat, room, { texts: [caption], file });
    const request = { file: new Blob([bytes]), fileName: file.name, type, caption };
    await unlessOffline(isQuiet, sending(written, seat.session.sendMedia(room.id, request)));
  }),

  forward: inRoom((scene, seat, room) => {
    const source = lastOpen(seat);
    const original = source && findWritten(scene.ledger, source);
    if (!original || source.pollData || isMessageUnreadable(source)) return null;
    return async () => {
      const { file } = original;
      const written = takeDown(scene, seat, room, { texts: [source.text], file, copyOf: numberOf(source) });
      const context = { session: seat.session, getPolicy: () => compactChat };
      // Holds one room at most, and none if this device doesn't list it.
      const target = seat.session.store.getState().rooms.filter(({ id }) => id === room.id);
      const copying = forwardToRooms(context, source, target, createSendBatch(seat.session, source.roomId));
      const sent = copying.then(({ reached, failure }) => {
        // `copying` can resolve without having reached the room. Turning that into an error lets
        // `sending` record it as a failure.
        if (reached === 0) throw new Failure(failure);
      });
      await unlessOffline(scene.isQuiet, sending(written, sent));
    };
  }),

  askPoll: inRoom((scene, seat, room) => {
    if (room.type === 'dm') return null;
    return async () => {
      const question = `${SECRET_WORD} ${scene.step.number}`;
      // The ledger keeps the text with its 📊, by which `vote` finds polls and `edit` leaves them
      // alone.
      const written = takeDown(scene, seat, room, { texts: [`📊 ${question}`] });
      const pollData = newPoll(question);
      await sending(written, seat.session.sendText(room.id, `📊 ${question}`, { type: 'poll', pollData }));
    };
  }),

  vote: inRoom(({ ledger, step }, seat, room) => {
    // The ledger is a map and keeps the order of entry, so this finds the poll entered last. Those
    // under way, refused or erased don't count.
    const poll = [...ledger.values()].findLast(
      ({ roomId, texts, fate, messageId }) =>
        roomId === room.id && fate === 'sent' && messageId && texts[0]?.startsWith('📊'),
    );
    if (!poll?.messageId) return null;
    const place = { messageId: poll.messageId, roomId: room.id };
    // The poll id and both options are the fixed ones from `newPoll`; the message id tells one
    // poll from another.
    return () => seat.session.votePoll('poll', step.number % 2 ? 'yes' : 'no', place);
  }),

  react: inRoom((_, seat, room) => {
    const newest = room.id === seat.session.store.getState().open?.roomId && lastOpen(seat);
    return newest ? () => seat.session.toggleReaction(newest.id, '👍') : null;
  }),

  edit: inRoom(({ town, ledger, step, isQuiet }, seat, room) => {
    const isText = ({ texts: [text] }: Written) => Boolean(text && !text.startsWith('📊'));
    const { id } = citizenOf(town, step.who);
    const written = findOwn(ledger, room.id, id, isText);
    // From an earlier stay: not readable any more.
    if (!written?.messageId || !written.sealed || !isEntitled(town, id, written.sealed)) return null;
    const { messageId } = written;
    return async () => {
      const text = `${SECRET_WORD} ${written.number}, исправлено ${step.number}`;
      // Entered before the request, so that the old and the new text are both on record while it
      // runs and after it fails. Only a success in quiet drops the older ones.
      written.texts.push(text);
      await seat.session.editMessage(room.id, messageId, text);
      if (isQuiet) written.texts = [text];
    };
  }),

  erase: inRoom(({ town, ledger, step }, seat, room) => {
    const written = findOwn(ledger, room.id, citizenOf(town, step.who).id, () => true);
    if (!written?.messageId) return null;
    const { messageId } = written;
    return async () => {
      // Stays like this if the request fails, because the message may be gone all the same.
      written.fate = 'unsure';
      await seat.session.deleteMessage(messageId, room.id);
      written.fate = 'erased';
    };
  }),

  pin: inRoom((_, seat, room) => {
    const newest = lastOpen(seat);
    // The last open message may belong to another room than the one chosen for this step.
    return newest?.roomId === room.id ? () => seat.session.pinMessage(room.id, newest.id) : null;
  }),
} satisfies Deeds;

/**
 * Has to run before the request starts, so that the ledger knows the message by the time anybody
 * receives it. Entries are keyed by step number, so one step can enter only one message.
 */
function takeDown(
  { town, ledger, step, isQuiet }: Scene,
  seat: Seat,
  room: RoomTruth,
  content: Pick<Written, 'texts' | 'file' | 'copyOf'>,
): Written {
  const authorId = citizenOf(town, step.who).id;
  const { number } = step;
  const written: Written = {
    ...content,
    number,
    roomId: room.id,
    authorId,
    seat,
    fate: 'under way',
    isSure: isQuiet,
  };
  ledger.set(number, written);
  return written;
}

/** Without a network a file waits for one, and life goes on. */
async function unlessOffline(isQuiet: boolean, sent: Promise<void>): Promise<void> {
  // In quiet, a failure reaches the deed. Otherwise nobody waits, and the error is swallowed here
  // to avoid an unhandled rejection; `sending` has noted the fate by then.
  if (isQuiet) await sent;
  else sent.catch(() => undefined);
}

/**
 * Passes the error on after noting the fate, so that the caller still learns of it. Whether the
 * page is open counts at the time of the failure, not of the sending.
 */
async function sending(written: Written, sent: Promise<void>): Promise<void> {
  try {
    await sent;
    written.fate = 'sent';
  } catch (error) {
    // What a page had handed over when it closed goes out from the next one.
    written.fate = written.seat.isOpen ? 'refused' : 'unsure';
    throw error;
  }
}

function newPoll(question: string): PollData {
  const option = (id: string) => ({ id, text: `${SECRET_WORD} ${id}`, votes: [], votesCount: 0, votedByMe: false });
  const options = [option('yes'), option('no')];
  return { id: 'poll', question, options, isAnonymous: false, isMultiple: false, totalVotes: 0, closed: false };
}

/**
 * Gives undefined when no room is open or the open one has no messages. Callers for whom the room
 * matters compare it themselves.
 */
function lastOpen(seat: Seat) {
  return seat.session.store.getState().open?.messages.at(-1);
}
