/*
 * Plays a history in a freshly founded town and reports the first thing that goes wrong. Each
 * moment is turned into acts, these run at once, and then every seat that is open and online is
 * looked at until it shows what it should or patience runs out. After the last moment lost devices
 * are replaced, old ones return and everybody signs in anew, with another look after each stage.
 * Town and ledger are shared by all of this, and the seats' change counts tell an expected end of
 * a session from a wrong one.
 */
import { Failure } from '../../src/core/failure';
import { arriveAt } from './arriving';
import { findSeat } from './deed';
import { deeds } from './deeds';
import type { History, Name, Step } from './history';
import { type Ledger, SECRET_WORD } from './ledger';
import { Problem } from './problem';
import { stretchPasswordsLess } from './quickPasswords';
import { lookAround } from './reading';
import {
  type Citizen,
  closePage,
  foundTown,
  hasOldKeys,
  leaveTown,
  openPage,
  returnOnline,
  type Seat,
  type Town,
} from './town';

export interface LifeResult {
  /** Steps that were possible when their time came. */
  lived: History;
  problem: Error | null;
}

const LONGEST_STEP_MS = 30_000;

// Runs on import, before any town is founded, and holds for the whole process.
stretchPasswordsLess();

interface LifeOptions {
  /** How long everybody may need until they see what they should. */
  patienceMs?: number;
}

/** Lets a history happen, and looks after each moment whether everybody reads what they are entitled to. */
export async function live(history: History, { patienceMs = 20_000 }: LifeOptions = {}): Promise<LifeResult> {
  const town = await foundTown();
  const ledger: Ledger = new Map();
  const lived: History = [];
  try {
    for (const moment of history) {
      // All steps of a moment are judged before the first act begins, so they are judged by the
      // same state.
      const actions = prepare(town, ledger, moment);
      if (actions.length === 0) continue;
      // Noted before the acts run, so that a failing moment is part of the history that is handed
      // back.
      lived.push(actions.map(({ step }) => step));
      // Waits for the others even when one act fails, so that the town isn't closed while they are
      // still within their time.
      const outcomes = await Promise.allSettled(actions.map(perform));
      const failed = outcomes.find((outcome) => outcome.status === 'rejected');
      if (failed) throw failed.reason;
      await lookEverywhere(town, ledger, patienceMs);
    }
    await replaceLostDevices(town);
    await lookEverywhere(town, ledger, patienceMs);
    await gather(town);
    await lookEverywhere(town, ledger, patienceMs);
    await startAnew(town);
    await lookEverywhere(town, ledger, patienceMs);
    for (const { secret } of town.secrets.values()) requireHidden(town, secret);
    return { lived, problem: null };
  } catch (error) {
    return { lived, problem: error instanceof Error ? error : new Error(String(error)) };
  } finally {
    await leaveTown(town);
  }
}

interface Action {
  step: Step;
  isQuiet: boolean;
  act: () => Promise<unknown> | unknown;
}

function prepare(town: Town, ledger: Ledger, moment: Step[]): Action[] {
  return moment.flatMap((step) => {
    // Counts the steps of the moment, not the possible ones: two steps are never quiet, even if
    // one of them gives null. Somebody without a seat counts as connected, as on first arrival.
    const isQuiet = moment.length === 1 && !findSeat(town, step)?.isOffline;
    const act = deeds[step.deed]({ town, ledger, step, isQuiet });
    return act ? [{ step, isQuiet, act }] : [];
  });
}

async function perform({ step, isQuiet, act }: Action): Promise<void> {
  const name = `${step.who}/${step.device} ${step.deed} #${step.number}`;
  let timer: ReturnType<typeof setTimeout> | undefined;
  // Losing the race doesn't stop the act; it only stops the waiting for it.
  const tooLate = new Promise((_, reject) => {
    timer = setTimeout(() => reject(new Problem(`${name} never ends`)), LONGEST_STEP_MS);
  });
  try {
    await Promise.race([act(), tooLate]);
  } catch (error) {
    // In a tumult much may fail, but with a sentence for the person.
    if (isQuiet || !(error instanceof Failure)) throw new Problem(`${name} fails: ${error}`);
  } finally {
    clearTimeout(timer);
  }
}

/** Everybody reads everything, and the server nothing. */
async function lookEverywhere(town: Town, ledger: Ledger, patienceMs: number): Promise<void> {
  // One deadline for all seats, since they are looked at side by side.
  const deadline = Date.now() + patienceMs;
  await Promise.all(town.seats.map((seat) => lookUntilFine(town, ledger, seat, deadline)));
  requireHidden(town, SECRET_WORD);
}

function requireHidden({ server }: Town, text: string): void {
  const places = server.findTraces(text);
  if (places.length > 0) throw new Problem(`The server can read "${text}" in ${places.join(', ')}`);
}

async function lookUntilFine(town: Town, ledger: Ledger, seat: Seat, deadline: number): Promise<void> {
  // Pauses double from 5 ms: 5, 10, 20, 40, 80, 160, then 200 each time.
  for (let pause = 5; ; pause = Math.min(2 * pause, 200)) {
    if (!seat.isOpen || seat.isOffline) return;
    try {
      // A complaint from here is caught below like any other, and so is tried again until the
      // deadline.
      if (!seat.session.store.getState().user) return standUp(town, seat);
      const citizen = town.citizens.get(seat.name);
      const mayEnd = !citizen || hasOldKeys(town, citizen);
      await lookAround(town, ledger, seat);
      // After a full look the seat is level with its owner's count, and from then on it may lose
      // its session only if that count rises. A seat at -1 matches no count, so it may end at any
      // time.
      if (!mayEnd) seat.changes = citizen.changes;
      return;
    } catch (error) {
      // Asked only after a failed look, so each seat gets at least one, however late it is.
      if (Date.now() > deadline) throw new Problem(`${seat.name}/${seat.deviceName} ${(error as Error).message}`);
    }
    await new Promise((resolve) => setTimeout(resolve, pause));
  }
}

/** Only a new password may end a session. */
function standUp(town: Town, seat: Seat): void {
  const citizen = town.citizens.get(seat.name);
  if (citizen?.changes === seat.changes) throw new Problem('was signed out');
  closePage(seat);
  town.seats.splice(town.seats.indexOf(seat), 1);
}

/** Whoever is away now comes back without the old devices: what those knew must lie on the server too. */
async function replaceLostDevices(town: Town): Promise<void> {
  // One open and connected seat is enough to count as present, whatever the person's other devices
  // do.
  const present = town.seats.filter(({ isOpen, isOffline }) => isOpen && !isOffline).map(({ name }) => name);
  for (const [who, citizen] of town.citizens) {
    if (!present.includes(who)) await arriveAnew(town, who, citizen);
  }
}

/** In the end the old devices come back too. */
async function gather(town: Town): Promise<void> {
  for (const seat of town.seats) {
    seat.device.setForeground(true);
    if (seat.isOffline) returnOnline(seat);
    if (!seat.isOpen) await openPage(seat);
  }
}

/** And everybody signs in once more. */
async function startAnew(town: Town): Promise<void> {
  for (const [who, citizen] of town.citizens) await arriveAnew(town, who, citizen);
}

/** At a device that remembers nothing. */
async function arriveAnew(town: Town, who: Name, citizen: Citizen): Promise<void> {
  // Nothing else happens now, so the arrival counts as quiet and the one password that worked
  // replaces the list of possible ones.
  const seat = await arriveAt(town, { who, device: 'tablet' }, citizen, true);
  seat.isLatecomer = true;
}
