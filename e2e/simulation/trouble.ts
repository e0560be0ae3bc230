/*
 * Offers deeds that disturb a device, its page or its connection. Each looks at the scene first
 * and gives back either a function that does the deed or, where a deed can be out of place, null.
 * `goOffline` and `loseTouch` mark the seat as offline, and `comeBack` acts only on that mark.
 * Deeds that cut connections go through `breakingConnections`, which waits until the sessions
 * concerned have noticed.
 */
import { compact, wide } from '../../src/core/session/layoutPolicy';
import { atPage, type Deeds, findSeat } from './deed';
import { closePage, findPlace, openPage, returnOnline, type Seat } from './town';

/** What happens to devices, pages and connections. */
export const trouble = {
  look: atPage(({ town, step }, seat) => {
    const room = findPlace(town, step.place, step.who, step.whom);
    // The server may know a room that this device doesn't list. Then null is passed on instead of
    // its id.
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
      return breakingConnections([seat], seat.device.line.cut);
    };
  }),

  /** What is sent arrives slowly, late or never, and for a while nobody is told. */
  loseTouch: atPage(({ step }, seat) => {
    if (seat.isOffline) return null;
    return () => {
      seat.isOffline = true;
      // Odd steps narrow the line and even ones delay it: step 7 gives a bandwidth of 0.8, step 12
      // a delay of 1300 ms. `returnOnline` resets both.
      if (step.number % 2) seat.device.line.bandwidth = 0.1 * (1 + (step.number % 9));
      else seat.device.line.delayMs = 100 * (1 + (step.number % 30));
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
    if (!citizen) return null;
    return () => {
      // Collected only when the deed runs, so that seats taken since the scene was examined are
      // waited for too.
      const seats = town.seats.filter(({ name }) => town.citizens.get(name)?.id === citizen.id);
      return breakingConnections(seats, () => town.server.dropConnections(citizen.id));
    };
  },

  restartServer:
    ({ town }) =>
    () => {
      // A second restart during the first joins it and gets the same promise. Clearing the field
      // afterwards, also on failure, lets a later step restart the server again.
      town.restarting ??= breakingConnections(town.seats, town.server.restart).finally(() => {
        town.restarting = null;
      });
      return town.restarting;
    },
} satisfies Deeds;

/** Settles once everybody concerned has noticed: before, they take themselves for connected. */
async function breakingConnections(seats: Seat[], cut: () => unknown): Promise<void> {
  // A session that is already disconnected might never report another change, and waiting for it
  // would not end.
  const connected = seats.filter(({ session }) => session.store.getState().connected);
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
  // The subscriptions above have to exist before the cut, or a quick disconnection would go
  // unnoticed.
  await cut();
  await Promise.all(noticed);
}
