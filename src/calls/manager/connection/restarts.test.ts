/*
 * Drives the restart logic with a manual clock and a fake connection that is no more than a state
 * and a list of repairs. A test changes the state, lets time pass and compares the repairs made so
 * far. The delays it expects follow from the constants in the tested code, so a change there has
 * to be repeated here.
 */
import { describe, expect, it } from 'vitest';
import { createManualClock } from '../../../core/session/testing/manualClock';
import { createRestarts } from './restarts';

function watch(isPolite = false) {
  const clock = createManualClock();
  const seen = { state: 'connected' as RTCPeerConnectionState, isOnline: true, mended: [] as string[] };
  const restarts = createRestarts({
    clock,
    getState: () => seen.state,
    isOnline: () => seen.isOnline,
    isPolite: () => isPolite,
    findPath: () => seen.mended.push('new path'),
    // Like a real renewal, it reports the new connection through opened(). That ends the
    // replacement under way; without it each later failure would be ignored.
    renew: () => {
      seen.mended.push('new connection');
      seen.state = 'new';
      restarts.opened();
    },
  });
  const become = (state: RTCPeerConnectionState) => {
    seen.state = state;
    restarts.stateChanged();
  };
  /** In small steps, as real timers run. */
  const pass = (ms: number) => {
    for (let passed = 0; passed < ms; passed += 100) clock.pass(100);
  };
  return { seen, restarts, become, pass };
}

describe('a broken connection', () => {
  it('gets some time to recover by itself', () => {
    const { seen, become, pass } = watch();
    become('disconnected');
    // Just short of the 2500 ms a connection gets to recover. Being connected again then puts the
    // 10 s proof in place of that timer.
    pass(2400);
    become('connected');
    pass(10_000);
    expect(seen.mended).toEqual([]);

    become('disconnected');
    pass(2700);
    expect(seen.mended).toEqual(['new path']);
  });

  it.each([
    {
      problem: 'fails',
      happen: ({ become }: ReturnType<typeof watch>) => become('failed'),
      waits: [100, 1500, 6000, 8000, 8000, 8000, 15_000, 15_000, 15_000, 15_000],
    },
    {
      problem: 'is refused as soon as it works',
      // The replacement cancels the 10 s proof that being connected has just begun, so the
      // attempts keep adding up.
      happen: ({ become, restarts }: ReturnType<typeof watch>) => {
        become('connected');
        restarts.replace();
      },
      waits: [100, 1500, 6000, 8000],
    },
  ])('that $problem is replaced less and less often, but never given up', ({ happen, waits }) => {
    const watched = watch();
    const { seen, restarts, become, pass } = watched;
    const waitForNext = () => {
      happen(watched);
      const before = seen.mended.length;
      let waited = 0;
      // Counts the step in which the repair happens, so a wait of 0 ms comes out as 100. If
      // nothing happens, it ends at 30 100 instead of running forever.
      for (; waited <= 30_000 && seen.mended.length === before; waited += 100) pass(100);
      return waited;
    };
    expect(waits.map(waitForNext)).toEqual(waits);

    become('failed');
    // The failure has just begun a wait of 15 s. Rearming sets the attempts back to 0 and starts
    // over with a wait of 0.
    restarts.rearm(); // the network is back
    pass(100);
    expect(seen.mended).toHaveLength(waits.length + 1);

    become('connected');
    // Ten seconds of being connected prove the connection, and the next wait is the first one
    // again.
    pass(10_000);
    expect(waitForNext()).toBe(100);
  });

  // A wait of 0 that begins inside a timer needs one more step of 100 ms. No new path: 2500 + 30
  // 000 + 100 = 32 600.
  it.each<[string, number, string[], (watched: ReturnType<typeof watch>) => void]>([
    ['never connects', 30_100, ['new connection'], ({ restarts }) => restarts.opened()],
    ['finds no new path', 32_600, ['new path', 'new connection'], ({ become }) => become('disconnected')],
    ['is useless although it is connected', 100, ['new connection'], ({ restarts }) => restarts.replace()],
    [
      'fails and seems to recover',
      100,
      ['new connection'],
      ({ become }) => {
        become('failed');
        // Ignored, because a replacement is already on its way.
        become('connected');
      },
    ],
  ])('that %s is replaced within %d ms', (_, ms, mended, happen) => {
    const watched = watch();
    happen(watched);
    watched.pass(ms - 100);
    // One step earlier, the last repair must still be missing.
    expect(watched.seen.mended).toEqual(mended.slice(0, -1));
    watched.pass(100);
    expect(watched.seen.mended).toEqual(mended);
  });

  it('is built anew by one side, unless that stays silent', () => {
    const { seen, restarts, become, pass } = watch(true);
    become('failed');
    pass(900);
    seen.state = 'new';
    // Cancels the polite side's own attempt, due after 0 + 1000 ms. The attempt still counts, so
    // the next failure waits 1500 + 1000 = 2500 ms.
    restarts.opened(); // the other side was first
    pass(10_000);
    expect(seen.mended).toEqual([]);

    become('failed');
    pass(2500);
    expect(seen.mended).toEqual(['new connection']);
  });

  it.each<[string, (watched: ReturnType<typeof watch>) => void]>([
    ['without a way for signals', ({ seen }) => (seen.isOnline = false)],
    ['when it recovers in the meantime', ({ become }) => become('connected')],
    ['after the end', ({ restarts }) => restarts.close()],
  ])('is left alone %s', (_, happen) => {
    const watched = watch();
    watched.become('disconnected');
    happen(watched);
    watched.pass(10_000);
    expect(watched.seen.mended).toEqual([]);
  });
});
