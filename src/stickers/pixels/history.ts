import type { Pixels } from './grid';

export const MAX_HISTORY = 25;

/** The editor's undo steps. An entry is never changed: a tool works on a copy of `current` and pushes the result. */
export interface PixelHistory {
  /** Oldest first. */
  past: readonly Pixels[];
  current: Pixels;
  /** Next first. */
  future: readonly Pixels[];
}

export const startHistory = (source: Pixels): PixelHistory => ({ past: [], current: source.slice(), future: [] });

export const canUndo = ({ past }: PixelHistory) => past.length > 0;
export const canRedo = ({ future }: PixelHistory) => future.length > 0;

/** Stores a copy as the newest step. What could have been redone is dropped. */
export function pushHistory({ past, current }: PixelHistory, pixels: Pixels): PixelHistory {
  return { past: [...past, current].slice(1 - MAX_HISTORY), current: pixels.slice(), future: [] };
}

export function undo(history: PixelHistory): PixelHistory {
  const { past, current, future } = history;
  const previous = past.at(-1);
  return previous ? { past: past.slice(0, -1), current: previous, future: [current, ...future] } : history;
}

export function redo(history: PixelHistory): PixelHistory {
  const [next, ...future] = history.future;
  return next ? { past: [...history.past, history.current], current: next, future } : history;
}
