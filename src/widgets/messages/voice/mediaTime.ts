/** "1:05", and "0:00" for what isn't known. */
export function formatMediaSec(seconds: number): string {
  const whole = Number.isFinite(seconds) ? Math.max(0, Math.floor(seconds)) : 0;
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`;
}

/** Where a note is: its length before the start, then "0:07 / 0:16". Without a known length only the running time. */
export function describeProgress({
  time,
  length,
  playing,
}: {
  time: number;
  length: number;
  playing: boolean;
}): string {
  if (!playing && time <= 0) return formatMediaSec(length);
  return length > 0 ? `${formatMediaSec(time)} / ${formatMediaSec(length)}` : formatMediaSec(time);
}
