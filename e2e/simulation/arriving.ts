import { ownProfileOf } from '../../src/profile/ownProfile';
import { atPage, citizenOf, type Deeds, findSeat } from './deed';
import type { Step } from './history';
import { SECRET_WORD } from './ledger';
import { type Citizen, closePage, hasOldKeys, type Seat, type Town, takeSeat } from './town';

/** How people come and go with their accounts. */
export const arriving = {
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

  renameSelf: atPage(({ step, isQuiet }, seat) => {
    // A message of the same moment would keep the old name until it is loaded again.
    if (!isQuiet) return null;
    return () => ownProfileOf(seat.session).updateProfile({ displayName: `${step.who} ${step.number}` });
  }),
} satisfies Deeds;

/** Signs in at a new device. */
export async function arriveAt(
  town: Town,
  { who, device }: Pick<Step, 'who' | 'device'>,
  citizen: Citizen,
  isQuiet: boolean,
): Promise<Seat> {
  const seat = await takeSeat(town, who, device);
  const isOld = hasOldKeys(town, citizen);
  const password = await signIn(seat, citizen);
  if (isQuiet) citizen.passwords = [password];
  if (isOld) citizen.changes += 1;
  // The old password may have opened the door while it was being changed.
  if (isOld || !isQuiet) seat.changes = -1;
  town.seats.push(seat);
  return seat;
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

function passwordOf({ number }: Step): string {
  return `${SECRET_WORD} и ключ ${number}`;
}
