export type SeekFacts = Pick<HTMLMediaElement, 'duration' | 'seekable' | 'buffered'>;

/** A target this close to the start means the start. */
const START_SEC = 1;

/** Only outside hosts send live streams. An uploaded recording may lack its duration too, but it is a whole file. */
export function isLive({ duration }: SeekFacts, isOutside: boolean): boolean {
  return isOutside && duration === Number.POSITIVE_INFINITY;
}

/** Whether an element with metadata would get there. It takes any target, and fails without a word. */
export function canSeek(element: SeekFacts, seconds: number, isOutside: boolean): boolean {
  // It would wait for ever for a part that the host never sends.
  if (isLive(element, isOutside)) return isLoaded(element, seconds);
  // From a host that serves no ranges, it would land at the start.
  return seconds < START_SEC || includes(element.seekable, Math.min(seconds, element.duration));
}

export function isLoaded({ buffered }: Pick<SeekFacts, 'buffered'>, seconds: number): boolean {
  return includes(buffered, seconds);
}

function includes(ranges: TimeRanges, seconds: number): boolean {
  for (let index = 0; index < ranges.length; index++) {
    if (ranges.start(index) <= seconds && seconds <= ranges.end(index)) return true;
  }
  return false;
}
