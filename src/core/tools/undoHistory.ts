const MAX_STEPS = 25;

/** The steps of an editor. A step is never changed: every edit makes a new one. */
export interface UndoHistory<Step> {
  /** Oldest first. */
  past: readonly Step[];
  current: Step;
  /** Next first. */
  future: readonly Step[];
}

type AnyHistory = UndoHistory<unknown>;

export function startHistory<Step>(current: Step): UndoHistory<Step> {
  return { past: [], current, future: [] };
}

export const canUndo = ({ past }: AnyHistory) => past.length > 0;
export const canRedo = ({ future }: AnyHistory) => future.length > 0;

/** What could have been redone is dropped. */
export function pushStep<History extends AnyHistory>(history: History, step: History['current']): History {
  return { ...history, past: [...history.past, history.current].slice(1 - MAX_STEPS), current: step, future: [] };
}

export function undo<History extends AnyHistory>(history: History): History {
  if (!canUndo(history)) return history;
  const { past, current, future } = history;
  return { ...history, past: past.slice(0, -1), current: past.at(-1), future: [current, ...future] };
}

export function redo<History extends AnyHistory>(history: History): History {
  if (!canRedo(history)) return history;
  const { past, current, future } = history;
  return { ...history, past: [...past, current], current: future[0], future: future.slice(1) };
}
