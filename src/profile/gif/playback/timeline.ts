import { clampGifDelayCsToMs, type ParsedGif } from '../parseGif';

export interface Timeline {
  /** When each frame ends, counted from the start of a pass. */
  cumEndMs: number[];
  totalDurationMs: number;
  /** 0 is endless. */
  loopCount: number;
}

const MIN_PASS_MS = 100;

export function buildTimeline({ frames, loopCount }: ParsedGif): Timeline {
  let end = 0;
  const cumEndMs = frames.map(({ delayCs }) => {
    end += clampGifDelayCsToMs(delayCs);
    return end;
  });
  return { cumEndMs, totalDurationMs: Math.max(MIN_PASS_MS, end), loopCount };
}

export function hasEnded({ loopCount, totalDurationMs }: Timeline, elapsedMs: number): boolean {
  return loopCount > 0 && elapsedMs >= loopCount * totalDurationMs;
}

/** After the last pass, the last frame stays. */
export function findFrameAtElapsed(timeline: Timeline, elapsedMs: number): number {
  const { cumEndMs, totalDurationMs } = timeline;
  const index = hasEnded(timeline, elapsedMs) ? -1 : cumEndMs.findIndex((end) => end > elapsedMs % totalDurationMs);
  return index < 0 ? cumEndMs.length - 1 : index;
}
