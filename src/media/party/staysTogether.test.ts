/*
 * Simulates one member on a slow line and checks that its player stays near the party's position
 * with few jumps. Time is a plain counter that act and run move on, so minutes of film pass
 * without waiting. Messages go through readClock before the model player follows them, and
 * getDistance compares the player with the true record.
 */
import { expect, test } from 'vitest';
import { createModelPlayer } from '../engine/testing/modelPlayer';
import { readClock, UNKNOWN_CLOCK } from './serverClock';

const BEAT_MS = 250;
const CHECK_EVERY = 10;

/** A member behind a separate line, whose clock is off by an hour. Every two seconds a state comes. */
function watch({ seekMs = 900, speed = 1.9, latenesses = [100] } = {}) {
  let serverNow = 1_000_000;
  const skew = 3_600_000;
  const now = () => serverNow + skew;
  // Shared by the player and the returned member, because one test changes seekMs halfway.
  const line = { seekMs, speed };
  const player = createModelPlayer(now, line);
  let record = { playing: true, baseTime: 0, updatedAtMs: serverNow, playbackRate: 1 };
  let clock = UNKNOWN_CLOCK;
  let beats = 0;

  const receive = (lateness: number, askedAtMs?: number) => {
    clock = readClock(clock, { serverNowMs: serverNow - lateness, receivedAtMs: now(), askedAtMs });
    // The record is in server time. Taking off the estimated offset puts it on the member's clock,
    // which the player reads.
    player.follow({ ...record, updatedAtMs: record.updatedAtMs - clock.offsetMs });
  };
  const getPosition = () => record.baseTime + (record.playing ? (serverNow - record.updatedAtMs) / 1000 : 0);

  return {
    player,
    line,
    /** Somebody else acts, and this member hears of it 100 ms later. */
    act(change: Partial<typeof record>): void {
      // getPosition still reads the old record here, and change comes last so that a seek can
      // override it. In the first test the pause follows the jump to 300 by 75.1 s and is recorded
      // at 375.1.
      record = { ...record, baseTime: getPosition(), updatedAtMs: serverNow, ...change };
      serverNow += 100;
      receive(100, beats === 0 ? now() - 200 : undefined);
    },
    run(seconds: number): void {
      const end = serverNow + seconds * 1000;
      for (; serverNow < end; serverNow += BEAT_MS) {
        beats += 1;
        player.catchUp(beats % CHECK_EVERY === 0 ? 'check' : 'beat');
        // Eight beats of 250 ms make the two seconds. The index starts at 1, so of several
        // latenesses the second is used first.
        if (beats % 8 === 0) receive(latenesses[(beats / 8) % latenesses.length] ?? 0);
      }
    },
    // In seconds, positive when the member is ahead.
    getDistance: () => player.getTime() - getPosition(),
  };
}

test('a member behind a slow line is with the others soon after each action, and stays there without a jump', () => {
  const member = watch({ latenesses: [100, 1600, 130, 300, 5000, 110] });
  for (const change of [{ baseTime: 100 }, { baseTime: 300 }, { playing: false }, { playing: true }]) {
    member.act(change);
    member.run(15);
    expect(Math.abs(member.getDistance())).toBeLessThan(0.15);
    const jumps = member.player.jumps.length;
    member.run(60);
    expect(Math.abs(member.getDistance())).toBeLessThan(0.15);
    expect(member.player.jumps).toHaveLength(jumps);
  }
});

test('the second seek already aims at where the party will be', () => {
  const member = watch();
  member.act({ baseTime: 100 });
  member.run(10);
  member.act({ baseTime: 300 });
  // Counted after the action, so that any further jump to correct the position fails the test.
  const jumps = member.player.jumps.length;
  member.run(1);
  expect(Math.abs(member.getDistance())).toBeLessThan(0.3);
  expect(member.player.jumps).toHaveLength(jumps);
});

test('a seek that takes less than the last one ends with the others, not ahead of them', () => {
  const member = watch({ seekMs: 2000 });
  member.act({ baseTime: 100 });
  member.run(10);
  member.line.seekMs = 700;
  member.act({ baseTime: 300 });
  const jumps = member.player.jumps.length;
  member.run(3);
  expect(Math.abs(member.getDistance())).toBeLessThan(0.3);
  expect(member.player.jumps).toHaveLength(jumps);
});

test('on a line that is too slow for the film, jumps become rare', () => {
  const member = watch({ speed: 0.7 });
  member.act({ baseTime: 100 });
  // 300 s hold 120 checks, so a jump at each check would go far over the limit.
  member.run(300);
  expect(member.player.jumps.length).toBeLessThan(15);
});
