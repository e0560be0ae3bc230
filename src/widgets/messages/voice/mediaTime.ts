import { formatMediaSec } from '../../format/times';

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
