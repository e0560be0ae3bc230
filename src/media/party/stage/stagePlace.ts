import { createStore } from 'zustand/vanilla';

/** wide and compact: the two arrangements of the room; mini: above the chat of the compact one. */
export type StageSize = 'wide' | 'compact' | 'mini';

export interface StagePlace {
  /** The panel's place for the stage. Null while there is no panel. */
  dock: HTMLElement | null;
  size: StageSize;
  /** The Android shell shows the whole page in its picture-in-picture window. */
  nativePipActive: boolean;
  /** Counts the moves that made the stage's frames load anew. */
  reloads: number;
}

export const stagePlace = createStore<StagePlace>(() => ({
  dock: null,
  size: 'wide',
  nativePipActive: false,
  reloads: 0,
}));
