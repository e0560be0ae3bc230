import * as steps from '../../core/tools/undoHistory';
import { DEFAULT_SNAPSHOT, isSameEdit, type PhotoEditSnapshot } from './snapshot';

export interface EditHistory extends steps.UndoHistory<PhotoEditSnapshot> {
  /** A change that still goes on: a stroke being drawn, a slider being dragged. It is no step yet. */
  live: PhotoEditSnapshot | null;
}

/** All that the editor's screen must not take with it. */
export interface PhotoWork {
  history: EditHistory;
  caption: string;
}

export const NEW_HISTORY: EditHistory = { ...steps.startHistory(DEFAULT_SNAPSHOT), live: null };

export const shownSnapshot = ({ live, current }: EditHistory) => live ?? current;
export const canUndo = (history: EditHistory) => history.live !== null || steps.canUndo(history);
export const canRedo = (history: EditHistory) => history.live === null && steps.canRedo(history);

/** What changes nothing is no step: each undo has to be seen. */
export function commit(history: EditHistory, snapshot: PhotoEditSnapshot): EditHistory {
  const settled = history.live ? { ...history, live: null } : history;
  return isSameEdit(history.current, snapshot) ? settled : steps.pushStep(settled, snapshot);
}

/** The finger is lifted: what was live becomes one step. */
export function settle(history: EditHistory): EditHistory {
  return history.live ? commit(history, history.live) : history;
}

/** A change that still goes on is the first to be taken back. */
export const undo = (history: EditHistory) => steps.undo(settle(history));
export const redo = (history: EditHistory) => steps.redo(settle(history));
