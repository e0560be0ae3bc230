/** A note may be longer; people are only reminded to keep it short. */
const SCALE_SECONDS = 60;
const WARNING_SECONDS = 50;

export function readTimeScale(elapsed: number): { part: number; warns: boolean } {
  return { part: Math.min(1, elapsed / SCALE_SECONDS), warns: elapsed >= WARNING_SECONDS };
}
