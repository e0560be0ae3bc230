import { createContext, useContext } from 'react';
import { useStore } from 'zustand';
import { type Action, useAction } from '../../widgets/notices/useAction';
import type { StickerClient } from '../client/stickerClient';
import { createDiscovery } from './discovery';
import { createEditQueue } from './editQueue';
import { createPackImport, type ImportStore } from './packImport';
import { createStudioFrame, type StudioState } from './studioFrame';
import { createUploads, type PrepareSticker } from './uploads';

/** Lives while the studio is open, so its forms outlast a change of the tab. */
export type Studio = ReturnType<typeof createStudio>;

export function createStudio(client: StickerClient, importStore: ImportStore, prepare: PrepareSticker) {
  const frame = createStudioFrame(client);
  return {
    ...frame,
    ...createUploads(frame, prepare),
    editing: createEditQueue(frame),
    packImport: createPackImport(frame, importStore),
    discovery: createDiscovery(frame),
  };
}

export const StudioContext = createContext<(Studio & { compact: boolean }) | null>(null);

export function useStudio() {
  const studio = useContext(StudioContext);
  if (!studio) throw new Error('useStudio outside of StickerStudio');
  return studio;
}

export function useStudioState<Slice>(select: (state: StudioState) => Slice): Slice {
  return useStore(useStudio().store, select);
}

export function useStickerLimits() {
  return useStore(useStudio().client.store, (state) => state.limits);
}

/** An action whose failure takes the place of the last one in the studio's banner. */
export function useStudioAction(): Pick<Action, 'busy' | 'attempt'> {
  const { showError, clearError } = useStudio();
  const { busy, attempt } = useAction(showError);
  return {
    busy,
    attempt: (work, fallback) => {
      clearError();
      return attempt(work, fallback);
    },
  };
}
