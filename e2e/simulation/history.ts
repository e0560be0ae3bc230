import { createDice, type Dice } from './dice';

const NAMES = ['anna', 'boris', 'vera', 'gleb'] as const;
export type Name = (typeof NAMES)[number];

/** How often each thing happens. Most people write most of the time. */
const DEEDS = {
  write: 24,
  sendFile: 8,
  forward: 4,
  edit: 5,
  erase: 4,
  askPoll: 3,
  vote: 4,
  react: 3,
  befriend: 6,
  openChat: 3,
  openSaved: 2,
  createGroup: 8,
  invite: 10,
  kick: 6,
  leave: 2,
  deleteRoom: 1,
  pin: 1,
  renameSelf: 1,
  look: 8,
  hide: 2,
  changeLayout: 2,
  goOffline: 5,
  loseTouch: 3,
  comeBack: 8,
  closePage: 3,
  openPage: 6,
  dropConnections: 2,
  signInElsewhere: 5,
  signOut: 2,
  changePassword: 3,
  restartServer: 1.5,
};

const DEVICES = { phone: 6, laptop: 3, tablet: 1 };
export type DeviceName = keyof typeof DEVICES;

/** Two groups, the chat of `who` and `whom`, and the notes of `who`. */
const PLACES = { Поход: 6, Дача: 2, 'the two': 2, notes: 1 };
export type Place = keyof typeof PLACES;

/**
 * Somebody does something somewhere. Whether it is possible shows only when its time has come: so any step can be
 * taken out of a history, and the others still make sense.
 */
export interface Step {
  deed: keyof typeof DEEDS | 'register';
  who: Name;
  device: DeviceName;
  place: Place;
  whom: Name;
  /** Tells its texts from all others. */
  number: number;
}

/** Steps of one moment happen at once, those of different moments one after the other. */
export type History = Step[][];

const MOMENTS = 120;

export function inventHistory(seed: number): History {
  const dice = createDice(seed);
  const deeds = inventHabits(dice);
  let number = 0;
  const invent = (deed: Step['deed'], who: Name, device: DeviceName): Step => {
    number += 1;
    const others = NAMES.filter((name) => name !== who);
    return { deed, who, device, place: dice.pickWeighted(PLACES), whom: dice.pick(others), number };
  };
  const arrivals = NAMES.slice(0, 2 + dice.below(3)).map((name) => invent('register', name, 'phone'));
  const moments = Array.from({ length: MOMENTS }, () =>
    Array.from({ length: howManyAtOnce(dice) }, () =>
      invent(dice.pickWeighted(deeds), dice.pick(NAMES), dice.pickWeighted(DEVICES)),
    ),
  );
  return [arrivals, ...moments];
}

/** In each town people do some things often and others never: so rare things also come together. */
function inventHabits(dice: Dice): typeof DEEDS {
  const habits = Object.entries(DEEDS).map(([deed, weight]) => [deed, weight * dice.pick([0, 1, 1, 4])]);
  return { ...Object.fromEntries(habits), write: DEEDS.write, createGroup: DEEDS.createGroup };
}

function howManyAtOnce(dice: Dice): number {
  return dice.below(2) === 0 ? 1 : 2 + dice.below(3);
}

export function describeHistory(history: History): string {
  return history.map((moment) => moment.map(describeStep).join('\n  and at once ')).join('\n');
}

function describeStep({ deed, who, device, place, whom, number }: Step): string {
  return `${who}/${device} ${deed} (${place}, ${whom}) #${number}`;
}
