/*
 * Checks how progress is worded, how shell events are cleaned up, and how the fetch reporter paces
 * its reports, using a hand-set clock instead of real time.
 */
import { expect, it } from 'vitest';
import { type DownloadProgress, formatFileSizeMb, formatSpeedMb, normalizeProgress } from './progress';
import { createFetchSpeedReporter } from './speedReporter';

it('words sizes and speeds', () => {
  // 157,286,400 / 1,048,576 is 150.
  expect([157_286_400, 0, undefined].map(formatFileSizeMb)).toEqual(['150.0 МБ', '', '']);
  // 300 bytes are 0.29 KB and would round to 0, so the wording starts at 1.
  expect([1_048_576, 51_200, 300, 0].map(formatSpeedMb)).toEqual(['1.0 МБ/с', '50 КБ/с', '1 КБ/с', '']);
});

it("takes only what makes sense from a shell's event", () => {
  expect(normalizeProgress({ state: 'paused' })).toBeNull();
  expect(normalizeProgress({ state: 'ready', error: 'Обрыв' })?.error).toBeUndefined();
  // `toEqual` ignores keys that are undefined, here the speed and the unreadable error.
  expect(normalizeProgress({ state: 'error', percent: 250, totalBytes: -1, error: {} })).toEqual({
    state: 'error',
    downloadedBytes: 0,
    totalBytes: 0,
    percent: 100,
  });
});

it('throttles the reports, smooths the speed and stays below 100 percent', () => {
  const reports: DownloadProgress[] = [];
  let now = 0;
  const report = createFetchSpeedReporter(
    (progress) => reports.push(progress),
    () => now,
  );
  for (const [time, received] of [
    [100, 100],
    [150, 200],
    [400, 800],
    [410, 1000],
  ] as const) {
    now = time;
    report(received, 1000);
  }
  // The call at 150 ms is swallowed. 700 bytes in the next 300 ms would be about 2333 per second,
  // but smoothing gives 1350. The last call reports after only 10 ms, with 99 for a full count.
  expect(reports.map(({ percent, speedBytesPerSec }) => [percent, speedBytesPerSec])).toEqual([
    [10, 1000],
    [80, 1350],
    [99, 1350],
  ]);
});
