/*
 * Builds a watch party client on top of a person's real session, inside the test's own process.
 * The server stays the session's own, while the clock, the players and the call are substitutes
 * the test controls. One skewed clock drives the session copy, the signed media, the fake engine
 * and the client, so moving it shifts them together. Timers set on it wait until the test calls
 * `fire` with their exact delay.
 */
import { createStore } from 'zustand/vanilla';
import { outsideOfCall } from '../../../src/calls/session/callState';
import type { Clock } from '../../../src/core/platform';
import { createSignedMedia } from '../../../src/core/server/signedMedia';
import { sendFetchOnce } from '../../../src/core/transfer/send';
import { createPartyClient } from '../../../src/media/party/createPartyClient';
import { partyStatusOf } from '../../../src/media/party/partyStatus';
import { createFakeEngine, createFakeYouTube } from '../../../src/media/party/testing/fakePlayers';
import type { Person } from './person';

interface SkewedClock extends Clock {
  /** Unlike `now`, it stands still while the device sleeps. */
  steadyNow(): number;
  fire(ms: number): void;
  skip(ms: number): void;
  sleep(ms: number): void;
}

/** A clock that is off by `skewMs`, and whose timers run only when they are fired. */
function createSkewedClock(skewMs: number): SkewedClock {
  let offset = skewMs;
  let sleptMs = 0;
  const timers = new Set<{ ms: number; run(): void }>();
  return {
    now: () => Date.now() + offset,
    // After `sleep(5000)` `now` is 5000 ms further and this is not; `skip(5000)` moves both.
    steadyNow: () => Date.now() + offset - sleptMs,
    skip(ms) {
      offset += ms;
    },
    sleep(ms) {
      offset += ms;
      sleptMs += ms;
    },
    after(ms, run) {
      const timer = { ms, run };
      timers.add(timer);
      return () => timers.delete(timer);
    },
    /** Runs the timers that were set for this time. */
    fire(ms) {
      // Goes over a copy, so a timer set again by its own callback waits for the next `fire`. A
      // timer cancelled by an earlier callback is skipped, because `delete` then returns false.
      for (const timer of [...timers]) if (timer.ms === ms && timers.delete(timer)) timer.run();
    },
  };
}

/** A person's party client, with fakes for what needs a browser: the players and the call. */
export function createViewer(person: Person, skewMs = 0) {
  const clock = createSkewedClock(skewMs);
  // A copy: the person's own session keeps its clock.
  const session = { ...person.session, environment: { ...person.session.environment, clock } };
  const { server } = session.environment;
  const player = createFakeEngine(clock.steadyNow);
  const youTube = createFakeYouTube();
  const call = createStore(() => outsideOfCall);
  const client = createPartyClient(session, {
    engine: player.engine,
    access: { server, signedMedia: createSignedMedia(server, clock) },
    voice: {
      store: call,
      join: async (roomId) => call.setState({ roomId, joined: true }),
      leave: () => call.setState(outsideOfCall),
      toggleMute() {},
      toggleDeafen() {},
      clearProblem() {},
    },
    createYouTubeDriver: youTube.createDriver,
    send: sendFetchOnce,
    reportToShell() {},
    now: clock.steadyNow,
  });
  client.mountYouTube({} as HTMLElement);
  const status = partyStatusOf(session).store.getState;
  // `status` and `state` are getters to call, so each call reads the current value.
  return { ...client, person, clock, player, youTube, call, status, state: client.store.getState };
}

export type Viewer = ReturnType<typeof createViewer>;
