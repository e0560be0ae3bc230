import type { PollData, User } from '../../protocol/records';
import { isMessageUnreadable } from '../../src/core/crypto/records';
import { compact, wide } from '../../src/core/session/policy';
import { ServerRefusal } from '../../src/core/session/serverAccess';
import { isEntitled } from './entitlement';
import type { Name, Step } from './history';
import { findOwn, type Ledger, SECRET_WORD, type Written } from './ledger';
import {
  type Citizen,
  closePage,
  findPlace,
  hasOldKeys,
  isMember,
  openPage,
  type RoomTruth,
  type Seat,
  type Town,
  takeSeat,
} from './town';

export interface Scene {
  town: Town;
  ledger: Ledger;
  step: Step;
  /** Nothing else happens, and there is a connection: then everything must succeed. */
  isQuiet: boolean;
}

/** Gives what is to be done, or null when it isn't possible as things stand. */
type Deed = (scene: Scene) => (() => Promise<unknown> | unknown) | null;

export const deeds: Record<Step['deed'], Deed> = {
  register: ({ town, step, isQuiet }) => {
    const known = town.citizens.get(step.who);
    return async () => {
      if (known) return arriveAt(town, step, known, isQuiet);
      const password = passwordOf(step);
      const seat = await takeSeat(town, step.who, step.device);
      const request = { mode: 'register' as const, username: step.who, password, displayName: '' };
      await seat.session.auth(request);
      const id = seat.session.store.getState().user?.id ?? '';
      town.citizens.set(step.who, { id, passwords: [password], changes: 0 });
      town.seats.push(seat);
    };
  },

  signInElsewhere: ({ town, step, isQuiet }) => {
    const citizen = town.citizens.get(step.who);
    if (!citizen || findSeat(town, step)?.deviceName === step.device) return null;
    return () => arriveAt(town, step, citizen, isQuiet);
  },

  signOut: atPage(({ town }, seat) => () => {
    seat.session.logout();
    closePage(seat);
    town.seats.splice(town.seats.indexOf(seat), 1);
  }),

  changePassword: atPage(({ town, step }, seat) => {
    const citizen = citizenOf(town, step.who);
    const next = passwordOf(step);
    return async () => {
      const known = citizen.passwords;
      citizen.passwords = [next, ...known];
      // Only this device stays signed in, whether or not it hears of its success.
      citizen.changes += 1;
      await tryEach(known, (password) => seat.session.changePassword(password, next));
      citizen.passwords = [next];
    };
  }),

  befriend: atPage(({ town, step }, seat) => {
    const friend = town.seats.find(({ name, isOpen, isOffline }) => name === step.whom && isOpen && !isOffline);
    const isFriend = seat.session.store.getState().friends.some(({ user }) => user.username === step.whom);
    if (!friend || isFriend) return null;
    return async () => {
      const answer = await seat.session.friendRequest({ targetUsername: step.whom });
      // Asking back accepts.
      if (answer === 'Запрос отправлен') await friend.session.friendRequest({ targetUsername: step.who });
    };
  }),

  openChat: atPage(({ town, step }, seat) => {
    const other = town.citizens.get(step.whom);
    return other ? () => seat.session.openDM(other.id) : null;
  }),

  openSaved: atPage((_, seat) => () => seat.session.openSavedMessages()),

  createGroup: atPage(({ town, step, isQuiet }, seat) => {
    const isGroup = step.place === 'Поход' || step.place === 'Дача';
    if (!isGroup || findPlace(town, step.place, step.who, step.whom)) return null;
    return async () => {
      const friendIds = seat.session.store.getState().friends.map(({ user }) => user.id);
      const { notInvited } = await seat.session.createRoom(step.place, 'text', friendIds);
      if (isQuiet && notInvited.length > 0) throw new Error('Somebody was not invited');
    };
  }),

  invite: inRoom(({ town, step }, seat, room) => {
    const guest = town.citizens.get(step.whom);
    if (!guest || room.type !== 'text' || isMember(town, room.id, guest.id)) return null;
    return async () => {
      const { friends } = seat.session.store.getState();
      const friend = friends.find(({ user }) => user.id === guest.id)?.user;
      const user = friend ?? (await seat.session.fetchUser(guest.id));
      await seat.session.inviteToRoom(room.id, user ?? ({ id: guest.id } as User));
    };
  }),

  kick: inRoom(({ town, step, isQuiet }, seat, room) => {
    const { id } = citizenOf(town, step.who);
    const guest = town.citizens.get(step.whom);
    if (!guest || room.type !== 'text' || room.createdBy !== id || !isMember(town, room.id, guest.id)) return null;
    return async () => {
      const removal = { roomId: room.id, userId: guest.id, keyEpoch: room.keyEpoch };
      seat.removals.push(removal);
      try {
        const { keyRotated } = await seat.session.kickMember(room.id, guest.id);
        if (isQuiet && !keyRotated) throw new Error('The key was not changed');
      } catch (error) {
        // Without an answer it may have happened all the same.
        if (error instanceof ServerRefusal) seat.removals.splice(seat.removals.indexOf(removal), 1);
        throw error;
      }
    };
  }),

  leave: inRoom((_, seat, room) => (room.type === 'text' ? () => seat.session.leaveRoom(room.id) : null)),

  deleteRoom: inRoom(({ town, step }, seat, room) => {
    const mayDelete = room.type === 'dm' || room.createdBy === citizenOf(town, step.who).id;
    return mayDelete ? () => seat.session.deleteRoom(room.id) : null;
  }),

  write: inRoom((scene, seat, room) => async () => {
    const { number } = scene.step;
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
    const { number } = scene.step;
    const size = number % 8 === 0 ? 2 * 1024 * 1024 + number : 50 * number;
    const bytes = new Uint8Array(size).fill(number);
    bytes.set(new TextEncoder().encode(SECRET_WORD));
    const file = { name: `${SECRET_WORD} ${number}.txt`, bytes };
    const caption = `${SECRET_WORD} ${number}`;
    const written = takeDown(scene, seat, room, { texts: [caption], file });
    const request = { file: new Blob([bytes]), fileName: file.name, type: 'file' as const, caption };
    await sending(written, seat.session.sendMedia(room.id, request));
  }),

  askPoll: inRoom((scene, seat, room) => {
    if (room.type === 'dm') return null;
    return async () => {
      const question = `${SECRET_WORD} ${scene.step.number}`;
      const written = takeDown(scene, seat, room, { texts: [`📊 ${question}`] });
      const pollData = newPoll(question);
      await sending(written, seat.session.sendText(room.id, `📊 ${question}`, { type: 'poll', pollData }));
    };
  }),

  vote: inRoom(({ ledger, step }, seat, room) => {
    const poll = [...ledger.values()].findLast(
      ({ roomId, texts, fate, messageId }) =>
        roomId === room.id && fate === 'sent' && messageId && texts[0]?.startsWith('📊'),
    );
    if (!poll?.messageId) return null;
    const place = { messageId: poll.messageId, roomId: room.id };
    return () => seat.session.votePoll('poll', step.number % 2 ? 'yes' : 'no', place);
  }),

  react: inRoom((_, seat, room) => {
    const newest = room.id === seat.session.store.getState().open?.roomId && lastOpen(seat);
    return newest ? () => seat.session.toggleReaction(newest.id, '👍') : null;
  }),

  edit: inRoom(({ town, ledger, step, isQuiet }, seat, room) => {
    const isText = ({ texts }: Written) => !texts[0]?.startsWith('📊');
    const { id } = citizenOf(town, step.who);
    const written = findOwn(ledger, room.id, id, isText);
    // From an earlier stay: not readable any more.
    if (!written?.messageId || !written.sealed || !isEntitled(town, id, written.sealed)) return null;
    const { messageId } = written;
    return async () => {
      const text = `${SECRET_WORD} ${written.number}, исправлено ${step.number}`;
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
      written.fate = 'unsure';
      await seat.session.deleteMessage(messageId, room.id);
      written.fate = 'erased';
    };
  }),

  pin: inRoom((_, seat, room) => {
    const newest = lastOpen(seat);
    return newest?.roomId === room.id ? () => seat.session.pinMessage(room.id, newest.id) : null;
  }),
  renameSelf: atPage(({ step, isQuiet }, seat) => {
    // A message of the same moment would keep the old name until it is loaded again.
    if (!isQuiet) return null;
    return () => seat.session.updateProfile({ displayName: `${step.who} ${step.number}` });
  }),

  look: atPage(({ town, step }, seat) => {
    const room = findPlace(town, step.place, step.who, step.whom);
    const isListed = seat.session.store.getState().rooms.some(({ id }) => id === room?.id);
    return () => seat.session.setOpenRoom(room && isListed ? room.id : null);
  }),
  hide: atPage(
    ({ step }, seat) =>
      () =>
        seat.device.setForeground(step.number % 3 === 0),
  ),
  changeLayout: atPage(
    (_, seat) => () => seat.session.setPolicy(seat.session.getPolicy() === compact ? wide : compact),
  ),

  goOffline: atPage((_, seat) => {
    if (seat.isOffline) return null;
    return () => {
      seat.isOffline = true;
      seat.device.goOffline();
    };
  }),
  comeBack: ({ town, step }) => {
    const seat = findSeat(town, step);
    return seat?.isOffline ? () => returnOnline(seat) : null;
  },
  closePage: atPage((_, seat) => () => closePage(seat)),
  openPage: ({ town, step }) => {
    const seat = findSeat(town, step);
    // Somebody else may open it in the same moment.
    return seat && !seat.isOpen ? () => seat.isOpen || openPage(seat) : null;
  },
  dropConnections: ({ town, step }) => {
    const citizen = town.citizens.get(step.who);
    return citizen ? () => breakingConnections(town, () => town.server.dropConnections(citizen.id), citizen) : null;
  },
  restartServer:
    ({ town }) =>
    () => {
      town.restarting ??= breakingConnections(town, town.server.restart).finally(() => {
        town.restarting = null;
      });
      return town.restarting;
    },
};

/** Signs in at a new device. */
export async function arriveAt(
  town: Town,
  { who, device }: Pick<Step, 'who' | 'device'>,
  citizen: Citizen,
  isQuiet: boolean,
): Promise<void> {
  const seat = await takeSeat(town, who, device);
  const isOld = hasOldKeys(town, citizen);
  const password = await signIn(seat, citizen);
  if (isQuiet) citizen.passwords = [password];
  if (isOld) citizen.changes += 1;
  // The old password may have opened the door while it was being changed.
  if (isOld || !isQuiet) seat.changes = -1;
  town.seats.push(seat);
}

function signIn({ name, session }: Seat, { passwords }: Citizen): Promise<string> {
  return tryEach(passwords, (password) => session.auth({ mode: 'login', username: name, password, displayName: '' }));
}

/** Whoever doesn't know whether a change went through tries the new password first, then the old one. */
async function tryEach(passwords: string[], use: (password: string) => Promise<void>): Promise<string> {
  for (const password of passwords.slice(0, -1)) {
    try {
      await use(password);
      return password;
    } catch {
      // It may be the one before.
    }
  }
  const [last = ''] = passwords.slice(-1);
  await use(last);
  return last;
}

export function returnOnline(seat: Seat): void {
  seat.isOffline = false;
  seat.device.comeBack();
}

/** Settles once everybody concerned has noticed: before, they take themselves for connected. */
async function breakingConnections(town: Town, cut: () => unknown, citizen?: Citizen): Promise<void> {
  const connected = town.seats.filter(
    ({ name, session }) =>
      session.store.getState().connected && (!citizen || town.citizens.get(name)?.id === citizen.id),
  );
  const noticed = connected.map(
    ({ session }) =>
      new Promise<void>((resolve) => {
        const stop = session.store.subscribe(({ connected: isConnected }) => {
          if (isConnected) return;
          stop();
          resolve();
        });
      }),
  );
  await cut();
  await Promise.all(noticed);
}

/** The device of the step, or whichever this person has. */
export function findSeat(town: Town, { who, device }: Step): Seat | undefined {
  const own = town.seats.filter(({ name }) => name === who);
  return own.find(({ deviceName }) => deviceName === device) ?? own[0];
}

function citizenOf(town: Town, name: Name): Citizen {
  const citizen = town.citizens.get(name);
  if (!citizen) throw new Error(`${name} lives elsewhere`);
  return citizen;
}

/** For what needs an open page with somebody signed in. */
function atPage(deed: (scene: Scene, seat: Seat) => ReturnType<Deed>): Deed {
  return (scene) => {
    const seat = findSeat(scene.town, scene.step);
    return seat?.isOpen && seat.session.store.getState().user ? deed(scene, seat) : null;
  };
}

/** For what also needs a room that this page shows. */
function inRoom(deed: (scene: Scene, seat: Seat, room: RoomTruth) => ReturnType<Deed>): Deed {
  return atPage((scene, seat) => {
    const { place, who, whom } = scene.step;
    const room = findPlace(scene.town, place, who, whom);
    const isListed = seat.session.store.getState().rooms.some(({ id }) => id === room?.id);
    return room && isListed ? deed(scene, seat, room) : null;
  });
}

function takeDown(
  { town, ledger, step, isQuiet }: Scene,
  seat: Seat,
  room: RoomTruth,
  content: Pick<Written, 'texts' | 'file'>,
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

async function sending(written: Written, sent: Promise<void>): Promise<void> {
  try {
    await sent;
    written.fate = 'sent';
  } catch (error) {
    written.fate = 'refused';
    throw error;
  }
}

function newPoll(question: string): PollData {
  const option = (id: string) => ({ id, text: `${SECRET_WORD} ${id}`, votes: [], votesCount: 0, votedByMe: false });
  const options = [option('yes'), option('no')];
  return { id: 'poll', question, options, isAnonymous: false, isMultiple: false, totalVotes: 0, closed: false };
}

function lastOpen(seat: Seat) {
  return seat.session.store.getState().open?.messages.at(-1);
}

function passwordOf({ number }: Step): string {
  return `${SECRET_WORD} и ключ ${number}`;
}
