/*
 * Pins the Russian wording and the digits of times, durations and the last seen line. Where the
 * result depends on the present, a fixed `now` is passed in, so the cases don't change with the
 * day they run on.
 */
import { describe, expect, test } from 'vitest';
import {
  formatCallDuration,
  formatClockTime,
  formatDateTime,
  formatDuration,
  formatLastSeen,
  formatListTime,
} from './times';

/**
 * Months count from 0, so this is 5 March 2024, 10:30 in local time, the zone the formatters read
 * too.
 */
const now = new Date(2024, 2, 5, 10, 30).getTime();
const minute = 60_000;
const hour = 60 * minute;
const day = 24 * hour;

test('a time has two digits everywhere, with its date or without, and a missing one is empty', () => {
  const time = new Date(2024, 2, 5, 21, 7).getTime();
  expect([formatDateTime(time), formatDateTime(0)]).toEqual(['05.03, 21:07', '']);
  expect([formatClockTime(time), formatClockTime(0)]).toEqual(['21:07', '']);
});

// The calendar day decides, not the distance: 23:59 of the evening before already reads as a date.
test.each([
  [new Date(2024, 2, 5, 0, 5).getTime(), '00:05'],
  [new Date(2024, 2, 4, 23, 59).getTime(), '04.03'],
  [new Date(2023, 2, 5, 10, 30).getTime(), '05.03'],
  [0, ''],
  [undefined, ''],
])('the list time of %s is "%s"', (time, text) => {
  expect(formatListTime(time, now)).toBe(text);
});

// Fractions are cut off, not rounded, and what is negative or infinite counts as zero.
test.each([
  [59.9, '00:59'],
  [307, '05:07'],
  [3600, '1:00:00'],
  [36_000, '10:00:00'],
  [-5, '00:00'],
  [Number.POSITIVE_INFINITY, '00:00'],
])('%s seconds last "%s"', (seconds, text) => {
  expect(formatDuration(seconds)).toBe(text);
});

test('the minutes of a call never become hours', () => {
  expect(formatCallDuration(5)).toBe('00:05');
  expect(formatCallDuration(3725)).toBe('62:05');
});

describe('last seen', () => {
  // Hours are tried before the calendar: 23 hours ago was yesterday, yet reads in hours. 25 hours
  // ago is yesterday at 09:30. 47 hours ago is 3 March, no longer yesterday, and makes one whole
  // day. From seven days on the date is shown.
  test.each([
    [30_000, 'был(а) только что'],
    [minute, 'был(а) 1 минуту назад'],
    [2 * minute, 'был(а) 2 минуты назад'],
    [11 * minute, 'был(а) 11 минут назад'],
    [21 * minute, 'был(а) 21 минуту назад'],
    [hour, 'был(а) 1 час назад'],
    [4 * hour, 'был(а) 4 часа назад'],
    [23 * hour, 'был(а) 23 часа назад'],
    [day + hour, 'был(а) вчера в 09:30'],
    [2 * day - hour, 'был(а) 1 день назад'],
    [6 * day, 'был(а) 6 дней назад'],
    [7 * day, 'был(а) 27.02.2024'],
    [-minute, 'в сети'],
  ])('%s ms ago reads "%s"', (elapsed, text) => {
    expect(formatLastSeen(now - elapsed, false, now)).toBe(text);
  });

  test('the online mark wins, and without a time nobody was here', () => {
    expect(formatLastSeen(now - day, true, now)).toBe('в сети');
    expect(formatLastSeen(0, false, now)).toBe('не в сети');
    expect(formatLastSeen(undefined, false, now)).toBe('не в сети');
  });
});
