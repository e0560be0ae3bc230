import { createContext, useContext } from 'react';
import { useStore } from 'zustand';
import { updater } from '../browserUpdater';
import type { Updater, UpdaterState } from '../updater';

/** The page's own updater, unless a test or the gallery provides another. */
export const UpdaterProvider = createContext<Updater>(updater);

export function useUpdater(): Updater {
  return useContext(UpdaterProvider);
}

/** Changes with every step of a download. */
export function useUpdaterState(): UpdaterState {
  return useStore(useUpdater().store);
}

export function useHasAppUpdate(): boolean {
  return useStore(useUpdater().store, (state) => state.hasAppUpdate);
}
