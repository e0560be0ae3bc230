/*
 * Checks the reckoning of the server's clock against a made-up server with a known offset. Each
 * row of the table folds its readings, in order, through readClock from UNKNOWN_CLOCK on, and
 * compares only the last offset.
 */
import { expect, it } from 'vitest';
import { isDoubtful, readClock, type TimeReading, UNKNOWN_CLOCK } from './serverClock';

/** The server's clock is 10 000 ms ahead. Each number is a way in milliseconds; the second one is the question's. */
function receive(at: number, way: number, questionWay?: number): TimeReading {
  // For receive(0, 100, 3000) the server tells 9900 and the question left at -3100. The bounds are
  // then 9900 and 13 000; half the gap is 1550, cut to 150, which gives the expected 10 050.
  const askedAtMs = questionWay === undefined ? undefined : at - way - questionWay;
  return { serverNowMs: at - way + 10_000, receivedAtMs: at, askedAtMs };
}

const HOUR_MS = 3_600_000;
const later = (reading: TimeReading, ms: number): TimeReading => ({
  ...reading,
  receivedAtMs: reading.receivedAtMs + ms,
  askedAtMs: reading.askedAtMs && reading.askedAtMs + ms,
});

it.each<[string, TimeReading[], number]>([
  ['an event is late by its way', [receive(0, 100)], 9900],
  ['an answer tells the way too', [receive(0, 100, 100)], 10_000],
  ['a question that was held up does not', [receive(0, 100, 3000)], 10_050],
  ['an event that was held up changes nothing', [receive(0, 100, 100), receive(5000, 1600)], 10_000],
  ['nor does an answer', [receive(0, 100, 100), receive(5000, 1600, 900)], 10_000],
  ['the fastest event counts', [receive(0, 1500), receive(1000, 80), receive(2000, 300)], 9920],
  ['the local clock is set back', [receive(0, 100, 100), later(receive(5000, 100), -HOUR_MS)], HOUR_MS + 9900],
  ['it is set forward', [receive(0, 100, 100), later(receive(5000, 100, 100), HOUR_MS)], 10_000 - HOUR_MS],
])('%s', (_name, readings, offsetMs) => {
  expect(readings.reduce(readClock, UNKNOWN_CLOCK).offsetMs).toBeCloseTo(offsetMs, 6);
});

// The least bound is 9900. The readings say 9500 and 8400, so they fall short by 400 and 1500, and
// only the second exceeds 750.
it('doubts an event that seems to have taken long', () => {
  const clock = readClock(UNKNOWN_CLOCK, receive(0, 100));
  expect([receive(1000, 500), receive(1000, 1600)].map((reading) => isDoubtful(clock, reading))).toEqual([false, true]);
});
