import { DEFAULT_SNAPSHOT, isSameEdit, type PhotoEditSnapshot } from './snapshot';

const MAX_STEPS = 25;

export interface EditHistory {
  steps: readonly PhotoEditSnapshot[];
  /** The current step. */
  place: number;
  /** A change that still goes on: a stroke being drawn, a slider being dragged. It is no step yet. */
  live: PhotoEditSnapshot | null;
}

export const NEW_HISTORY: EditHistory = { steps: [DEFAULT_SNAPSHOT], place: 0, live: null };

function currentStep({ steps, place }: EditHistory): PhotoEditSnapshot {
  return steps[place] ?? DEFAULT_SNAPSHOT;
}

export function shownSnapshot(history: EditHistory): PhotoEditSnapshot {
  return history.live ?? currentStep(history);
}

export const canUndo = ({ place, live }: EditHistory) => place > 0 || live !== null;
export const canRedo = ({ steps, place, live }: EditHistory) => place < steps.length - 1 && live === null;

/** A new step after the current one. What changes nothing is none: each undo has to be seen. */
export function commit(history: EditHistory, snapshot: PhotoEditSnapshot): EditHistory {
  if (isSameEdit(currentStep(history), snapshot)) return history.live ? { ...history, live: null } : history;
  const steps = [...history.steps.slice(0, history.place + 1), snapshot].slice(-MAX_STEPS);
  return { steps, place: steps.length - 1, live: null };
}

/** The finger is lifted: what was live becomes one step. */
export function settle(history: EditHistory): EditHistory {
  return history.live ? commit(history, history.live) : history;
}

/** A change that still goes on is the first to be taken back. */
export function undo(history: EditHistory): EditHistory {
  const settled = settle(history);
  return { ...settled, place: Math.max(0, settled.place - 1) };
}

export function redo(history: EditHistory): EditHistory {
  const settled = settle(history);
  return { ...settled, place: Math.min(settled.steps.length - 1, settled.place + 1) };
}
