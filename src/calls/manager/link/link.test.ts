/*
 * Checks how links are measured and judged, and what follows for the bitrate. The ladder is fed
 * with link states directly and then by a small model of a narrow line. The statistics get
 * handmade reports, and the monitor runs on a manual clock with fake connections. One look stands
 * for 2.5 seconds throughout, so the numbers of looks and seconds in the tests belong together.
 */
import { describe, expect, it, vi } from 'vitest';
import { createManualClock } from '../../../core/session/testing/manualClock';
import { BitrateLadder } from './bitrate';
import { monitorLinks } from './monitor';
import { judgeLink, type LinkState, LinkWatch } from './statistics';

const free = { rttMs: 100, packetLossPct: 1 };
const slow = { rttMs: 400, packetLossPct: 0 };
/**
 * An unknown round trip counts as 0 ms for the ladder, so the loss alone makes this congested.
 */
const lossy = { rttMs: null, packetLossPct: 8.1 };
/**
 * Neither congested nor good: it sets both counts back to 0.
 */
const between = { rttMs: 200, packetLossPct: 5 };

describe('the bitrate', () => {
  // In the second row, two slow looks lead from 96 to 64 and two more to 42. Two free ones then
  // climb to 64 and another two to 96. The last three rows sit exactly on the limits: 380 ms and 8
  // % are not yet congested, 240 ms and 2.5 % no longer good.
  it.each<[number, LinkState[], number[]]>([
    [96, [slow, slow, lossy, lossy, slow, slow], [96, 64, 64, 42, 42, 42]],
    [96, [slow, slow, slow, slow, free, free, free, free, free, free], [96, 64, 64, 42, 42, 64, 64, 96, 96, 96]],
    [64, [slow, slow, free, free], [64, 42, 42, 64]],
    [36, [slow, slow, slow], [36, 36, 36]],
    [96, [slow, between, slow, free, slow], [96, 96, 96, 96, 96]],
    [96, Array(4).fill({ rttMs: 380, packetLossPct: 8 }), [96, 96, 96, 96]],
    [96, [slow, slow, ...Array(2).fill({ rttMs: 240, packetLossPct: 0 })], [96, 64, 64, 64]],
    [96, [slow, slow, ...Array(2).fill({ rttMs: null, packetLossPct: 2.5 })], [96, 64, 64, 64]],
  ])('from %d kbit/s', (chosen, states, expected) => {
    const ladder = new BitrateLadder(chosen * 1000);
    const seen = states.map((state) => {
      const before = ladder.current;
      // The returned value has to agree with what really happened to the bitrate.
      expect(ladder.adapt(state)).toBe(ladder.current !== before);
      return ladder.current / 1000;
    });
    expect(seen).toEqual(expected);
  });

  it('jumps to another choice and counts anew', () => {
    const ladder = new BitrateLadder(96_000);
    ladder.adapt(slow);
    ladder.choose(64_000);
    // This would be the second slow look in a row and lead down to 42 000, had the choice not
    // cleared the count.
    ladder.adapt(slow);
    expect(ladder.current).toBe(64_000);
  });

  /** What doesn't fit waits in the router, and whatever is said comes later. */
  function talkOverLine(ladder: BitrateLadder) {
    const headersKbps = 16;
    let queuedKbit = 0;
    /** Gives how many looks at the line found it crowded. */
    return ({ kbps, seconds }: { kbps: number; seconds: number }): number => {
      let crowded = 0;
      for (let passed = 0; passed < seconds; passed += 2.5) {
        const tooMuch = ladder.current / 1000 + headersKbps - kbps;
        // At 96 kbit/s on a line of 110, 96 + 16 - 110 = 2 kbit/s are too much, so each look adds
        // 5 kbit. The eighth finds 40 kbit waiting, about 364 ms on top of the 60, and is the
        // first above 380.
        queuedKbit = Math.max(0, queuedKbit + tooMuch * 2.5);
        const rttMs = 60 + (queuedKbit / kbps) * 1000;
        if (rttMs > 380) crowded += 1;
        ladder.adapt({ rttMs, packetLossPct: 0 });
      }
      return crowded;
    };
  }

  it('stays below what a narrow line carries, and is soon back after a passing trouble', () => {
    const ladder = new BitrateLadder(96_000);
    const talk = talkOverLine(ladder);
    const narrow = { kbps: 110, seconds: 600 };
    const free = { kbps: 1000, seconds: 1200 };
    expect(talk(narrow)).toBeLessThan(20);
    // The waits doubled by the first ten minutes still hold, so there are far fewer climbs into
    // congestion.
    expect(talk(narrow)).toBeLessThan(5);

    const crowdAndFree = (): number => {
      // Two looks, both crowded: just enough for one step down.
      talk({ kbps: 50, seconds: 5 });
      expect(ladder.current).toBe(64_000);
      // Three looks suffice for the climb only while the ladder waits two. A wait that had been
      // doubled would leave it at 64 000.
      talk({ kbps: 1000, seconds: 7.5 });
      return ladder.current;
    };
    // These 480 looks leave time for the long wait to end in a climb, and then for the 48 looks at
    // the top after which earlier climbs are forgotten.
    talk(free);
    expect(crowdAndFree()).toBe(96_000);
    talk(narrow);
    // Choosing also forgets the waits that the narrow line has doubled again.
    ladder.choose(96_000);
    expect(crowdAndFree()).toBe(96_000);
  });
});

// A value right on a limit gets the worse verdict: 130 ms is only good, and 260 ms is poor. An
// unknown round trip doesn't lower it.
it.each<[number | null, number, string]>([
  [null, 0, 'excellent'],
  [129, 1.9, 'excellent'],
  [130, 0, 'good'],
  [null, 2, 'good'],
  [260, 0, 'poor'],
  [10, 6, 'poor'],
])('a link with %s ms and a loss of %d is %s', (rttMs, packetLossPct, quality) => {
  expect(judgeLink({ rttMs, packetLossPct })).toBe(quality);
});

describe('the state of the links', () => {
  const report = (fields: object) =>
    ({ id: '', timestamp: 0, type: 'inbound-rtp', kind: 'audio', ...fields }) as RTCStats;
  const voice = (packetsReceived: number, packetsLost: number) => report({ packetsReceived, packetsLost });
  const pair = (id: string, fields: object) => report({ type: 'candidate-pair', id, ...fields });

  it('is what was lost since the last look', () => {
    const watch = new LinkWatch();
    const look = (...reports: [string, RTCStats[] | null][]) => watch.look(new Map(reports)).packetLossPct;
    expect(look(['a', [voice(90, 10)]])).toBe(10);
    // Ten more packets with one lost still count as no loss.
    expect(look(['a', [voice(99, 11)]])).toBe(0);
    // All streams count together: 50 + 45 + 50 received and 5 lost since the last look make 5 of
    // 150, or 3.3 %.
    expect(look(['a', [voice(149, 11), voice(45, 5)]], ['b', [voice(50, 0)]])).toBe(3.3);
    expect(look(['a', null], ['b', [voice(100, 0)]])).toBe(0);
    // The counts of "a" outlast the look that had no reports from it. Otherwise its 11 old losses
    // would count again.
    expect(look(['a', [voice(149, 11)]], ['b', null])).toBe(0);
  });

  it('has the mean way there and back of the pairs in use', () => {
    const reports = [
      report({ type: 'transport', selectedCandidatePairId: 'p1' }),
      pair('p1', { currentRoundTripTime: 0.1 }),
      pair('p2', { currentRoundTripTime: 5 }),
      pair('p3', { nominated: true, currentRoundTripTime: 0.2 }),
      pair('p4', { nominated: true }),
    ];
    // The mean of 0.1 s for p1, which the transport selected, and 0.2 s for p3, which is
    // nominated. The slow p2 is neither, and p4 has no time to add.
    expect(new LinkWatch().look(new Map([['a', reports]])).rttMs).toBe(150);
    expect(new LinkWatch().look(new Map())).toEqual({ rttMs: null, packetLossPct: 0 });
  });
});

describe('a call', () => {
  interface Person {
    state: RTCPeerConnectionState;
    packetsReceived: number;
    direction: RTCRtpTransceiverDirection;
    isClosing?: boolean;
  }

  /** With Anna everything is fine. */
  function watchCallWith(boris: Person) {
    const clock = createManualClock();
    const anna: Person = { state: 'connected', packetsReceived: 0, direction: 'sendrecv' };
    // Built anew from the two people at each call, so a test can change Boris between two looks.
    const getConnections = () =>
      new Map(
        Object.entries({ anna, boris }).map(([id, { state, packetsReceived, direction, isClosing }]) => {
          const voice = { type: 'inbound-rtp', kind: 'audio', packetsReceived };
          const connection = {
            connectionState: state,
            // While closing, the promise stays pending forever.
            getStats: () => new Promise((resolve) => isClosing || resolve(new Map([['voice', voice]]))),
            getTransceivers: () => [{ receiver: { track: { kind: 'audio' } }, currentDirection: direction }],
          };
          return [id, connection as unknown as RTCPeerConnection];
        }),
      );
    const [onStats, onSilence] = [vi.fn(), vi.fn()];
    monitorLinks({ clock, bitrate: new BitrateLadder(96_000), getConnections, onBitrate: vi.fn(), onStats, onSilence });
    const look = async (): Promise<string> => {
      anna.packetsReceived += 100;
      onStats.mockClear();
      clock.pass(2500);
      // The statistics arrive through promises, which the manual clock doesn't drive, so this
      // waits in real time for the one report of this look.
      await expect.poll(() => onStats, { interval: 1 }).toHaveBeenCalledOnce();
      return onStats.mock.lastCall?.[0].quality;
    };
    return { clock, look, onSilence };
  }

  it.each<[RTCPeerConnectionState, RTCRtpTransceiverDirection, string]>([
    ['new', 'sendonly', 'poor'],
    ['connecting', 'sendonly', 'poor'],
    ['disconnected', 'sendonly', 'poor'],
    ['failed', 'sendonly', 'poor'],
    ['connected', 'sendonly', 'excellent'],
    ['connected', 'sendrecv', 'poor'],
  ])('with somebody who stays %s and silent on a line that is %s is %s', async (state, direction, quality) => {
    const { look } = watchCallWith({ state, direction, packetsReceived: 0 });
    // At first they are still connecting.
    expect([await look(), await look()]).toEqual(['excellent', quality]);
  });

  it('reports a silence that lasts, once, and also after a new connection only when somebody was heard', async () => {
    const boris: Person = { state: 'connected', packetsReceived: 100, direction: 'sendrecv' };
    const { look, onSilence } = watchCallWith(boris);
    const lookOften = async (times: number) => {
      for (let time = 0; time < times; time += 1) await look();
    };
    expect(await look()).toBe('excellent');
    await lookOften(3);
    boris.packetsReceived += 1;
    // One look that hears the new packet and three silent ones. The fourth silent look in a row,
    // below, is the one that reports.
    await lookOften(1 + 3);
    expect(onSilence).not.toHaveBeenCalled();
    await look();
    expect(onSilence).toHaveBeenCalledExactlyOnceWith('boris');

    Object.assign(boris, { state: 'connecting', packetsReceived: 0 });
    await look();
    boris.state = 'connected';
    // Nobody has been heard on the new connection yet, so even ten silent looks report nothing
    // more.
    await lookOften(10);
    expect(onSilence).toHaveBeenCalledOnce();
    boris.packetsReceived = 50;
    await lookOften(1 + 4);
    expect(onSilence).toHaveBeenCalledTimes(2);
  });

  it('is looked after also when a connection was closed while it was asked', async () => {
    const boris: Person = { state: 'connected', packetsReceived: 1, direction: 'sendrecv', isClosing: true };
    const { clock, look } = watchCallWith(boris);
    // Starts a look whose question to Boris is never answered. Clearing the flag afterwards helps
    // only the connections of later looks.
    clock.pass(2500);
    boris.isClosing = false;
    await look(); // gives up on the answer
    boris.packetsReceived += 1;
    expect(await look()).toBe('excellent');
  });
});
