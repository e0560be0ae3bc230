/*
 * Turns the running byte totals of a download into progress records. The closure keeps the last
 * sample, the last report and the smoothed speed between calls, so each download needs a reporter
 * of its own, made as it starts.
 */
import type { DownloadProgress } from './progress';

const SAMPLE_MS = 400;
const THROTTLE_MS = 120;
/** How much a new sample counts against the speed so far. */
const SAMPLE_WEIGHT = 0.35;
/** 100 is for a file that is complete. */
const MAX_PERCENT = 99;

type ReportBytes = (received: number, total: number) => void;

/** Turns byte counts into throttled progress records with a smoothed speed. */
export function createFetchSpeedReporter(
  onProgress: (progress: DownloadProgress) => void,
  now = () => performance.now(),
): ReportBytes {
  const startTime = now();
  let sample = { time: startTime, received: 0 };
  let reported = { time: Number.NEGATIVE_INFINITY, percent: -1 };
  let speed = 0;

  return (received, total) => {
    const time = now();
    const isSampled = time - sample.time >= SAMPLE_MS;
    if (isSampled) {
      const latest = ((received - sample.received) * 1000) / (time - sample.time);
      // From a speed of 1000 and a latest of 2000, this gives 0.65 * 1000 + 0.35 * 2000 = 1350.
      speed = speed > 0 ? (1 - SAMPLE_WEIGHT) * speed + SAMPLE_WEIGHT * latest : latest;
      sample = { time, received };
    } else if (speed === 0 && time > startTime) {
      speed = (received * 1000) / Math.max(1, time - startTime);
    }

    const percent = total > 0 ? Math.min(MAX_PERCENT, Math.round((received / total) * 100)) : 0;
    const isDue = time - reported.time >= THROTTLE_MS && (percent !== reported.percent || isSampled);
    // 98.5% already rounds to 99, and from there each call is reported, whatever the throttle
    // says.
    if (!isDue && percent < MAX_PERCENT) return;
    reported = { time, percent };
    const speedBytesPerSec = Math.round(speed);
    onProgress({ state: 'downloading', downloadedBytes: received, totalBytes: total, percent, speedBytesPerSec });
  };
}
