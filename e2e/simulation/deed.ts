import type { Name, Step } from './history';
import type { Ledger } from './ledger';
import { type Citizen, findPlace, type RoomTruth, type Seat, type Town } from './town';

export interface Scene {
  town: Town;
  ledger: Ledger;
  step: Step;
  /** Nothing else happens, and there is a connection: then everything must succeed. */
  isQuiet: boolean;
}

/** Gives what is to be done, or null when it isn't possible as things stand. */
export type Deed = (scene: Scene) => (() => Promise<unknown> | unknown) | null;

export type Deeds = Partial<Record<Step['deed'], Deed>>;

/** The device of the step, or whichever this person has. */
export function findSeat(town: Town, { who, device }: Step): Seat | undefined {
  const own = town.seats.filter(({ name }) => name === who);
  return own.find(({ deviceName }) => deviceName === device) ?? own[0];
}

export function citizenOf(town: Town, name: Name): Citizen {
  const citizen = town.citizens.get(name);
  if (!citizen) throw new Error(`${name} lives elsewhere`);
  return citizen;
}

/** For what needs an open page with somebody signed in. */
export function atPage(deed: (scene: Scene, seat: Seat) => ReturnType<Deed>): Deed {
  return (scene) => {
    const seat = findSeat(scene.town, scene.step);
    const act = seat?.isOpen && seat.session.store.getState().user ? deed(scene, seat) : null;
    // Something else may close the page in the same moment.
    return act && (() => (seat?.isOpen ? act() : undefined));
  };
}

/** For what also needs a room that this page shows. */
export function inRoom(deed: (scene: Scene, seat: Seat, room: RoomTruth) => ReturnType<Deed>): Deed {
  return atPage((scene, seat) => {
    const { place, who, whom } = scene.step;
    const room = findPlace(scene.town, place, who, whom);
    const isListed = seat.session.store.getState().rooms.some(({ id }) => id === room?.id);
    return room && isListed ? deed(scene, seat, room) : null;
  });
}
