/*
 * Runs the drift rules against a simulated player in counted time, without timers. A seek leaves
 * the player behind by what it took less the lead it was given, and the checks feed that distance
 * back into the rules. The tests then look at the distance left and the number of seeks. Distances
 * are in seconds, the clock in milliseconds.
 */
import { expect, test } from 'vitest';
import { PLAYER_STATE } from '../youtube/driver';
import { checkDrift, leadFor, NEW_DRIFT, restartDrift } from './youTubeDrift';

const CHECK_MS = 2500;
/**
 * A larger distance is sought in the act itself; a smaller one is left to the checks.
 */
const AT_ONCE = 0.5;

/** YouTube's player beside a party that plays. A seek nearby takes 0.3 s, and a far one longer. */
function watch(farSeconds: number) {
  let drift = NEW_DRIFT;
  let now = 0;
  let goesOnAt = 0;
  let behind = 0;
  const seeks: number[] = [];

  function seek(): void {
    const { lead, underWay } = leadFor(drift, behind);
    drift = { ...drift, underWay };
    seeks.push(behind);
    const takes = underWay === 'near' ? 0.3 : farSeconds;
    goesOnAt = now + takes * 1000;
    behind = takes - lead;
  }

  return {
    seeks,
    getDistance: () => Math.abs(behind),
    /** Somebody acts, and the player is that far behind. */
    act(seconds: number): void {
      drift = restartDrift(drift);
      behind = seconds;
      if (seconds > AT_ONCE) seek();
    },
    run(seconds: number, jitter = 0): void {
      // Time moves in whole checks, so 10 s are four of them.
      for (const end = now + seconds * 1000; now < end; ) {
        now += CHECK_MS;
        behind += jitter;
        const state = now < goesOnAt ? PLAYER_STATE.buffering : PLAYER_STATE.playing;
        const { memory, mustSeek } = checkDrift(drift, { state, behind, now });
        // Stored before the seek, which builds on it.
        drift = memory;
        if (mustSeek) seek();
      }
    },
  };
}

// The first far seek has no lead and lands 1.4 s behind. The first check learns 1.4, the second
// finds the distance steady and seeks nearby, which leaves 0.3. The next far seek leads by 1.4 and
// lands at 0.
test('a player that went on late comes close to the party in one more seek, and stays there', () => {
  const player = watch(1.4);
  player.act(100);
  player.run(600);
  expect(player.getDistance()).toBeLessThan(0.4);
  expect(player.seeks).toHaveLength(2);

  player.act(200);
  player.run(600);
  expect(player.getDistance()).toBeLessThan(0.1);
  expect(player.seeks).toHaveLength(3);
});

test('a small distance from a pause goes too, and an unnoticeable one stays', () => {
  const player = watch(1);
  player.act(0.45);
  player.run(10);
  expect(player.getDistance()).toBeLessThan(0.4);
  expect(player.seeks).toHaveLength(1);
  player.act(0.3);
  player.run(600);
  expect(player.seeks).toHaveLength(1);
});

// The checks at 2.5, 5 and 7.5 s all come before the 9 s are over.
test('loading is not begun anew while it lasts', () => {
  const player = watch(9);
  player.act(100);
  player.run(7.5);
  expect(player.seeks).toHaveLength(1);
});

// 240 checks add 0.1 s each. The growing pause holds back small seeks, but beyond 1.8 s a seek
// comes regardless.
test('where the player falls behind again and again, small seeks become rare', () => {
  const player = watch(1);
  player.run(600, 0.1);
  expect(player.seeks.length).toBeLessThan(20);
});
