import type { Clip } from '../provider/aiProvider';
import { clipLength } from '../provider/clipLength';

/** Even quick voices say no more than twenty characters a second. */
const QUICKEST_CHARACTER_MS = 50;
const SLOWEST_CHARACTER_MS = 90;
/** Players leave out the silence at both ends of a clip. */
const SILENCE_MS = 500;
/** For the clip's download. */
const DELAY_MS = 5000;
const LONGEST_CLIP_MS = 3 * 60_000;

/**
 * Between which times after its start a speech may have ended. Devices that can't play it report its end at once, and
 * deafened ones never do.
 */
export function speechTime(text: string, clip: Clip | null): { earliestEnd: number; latestEnd: number } {
  const length = clip ? clipLength(clip.bytes) : undefined;
  const slowest = SLOWEST_CHARACTER_MS * text.length;
  if (!length || length > LONGEST_CLIP_MS) {
    return { earliestEnd: QUICKEST_CHARACTER_MS * text.length, latestEnd: slowest + DELAY_MS };
  }
  // A device that fails to play the clip speaks the text itself.
  return { earliestEnd: length - SILENCE_MS, latestEnd: Math.max(length, slowest) + DELAY_MS };
}
