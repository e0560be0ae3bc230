import { createContext, useContext } from 'react';
import { useStore } from 'zustand';
import { type Action, useAction } from '../../widgets/notices/useAction';
import type { StickerClient } from '../client/stickerClient';
import type { Discovery } from './discovery';
import { createEditQueue } from './editQueue';
import { createPackImport } from './packImport';
import { createStudioFrame, type StudioState } from './studioFrame';
import { createUploads, type PrepareSticker } from './uploads';

/** Lives until the sign-out. See `studioOf`. */
export type Studio = ReturnType<typeof createStudio>;

export function createStudio(client: StickerClient, prepare: PrepareSticker) {
  const frame = createStudioFrame(client);
  const uploads = createUploads(frame, prepare);
  const editing = createEditQueue(frame, uploads);
  const packImport = createPackImport(frame);
  return {
    ...frame,
    ...uploads,
    editing,
    packImport,
    /** Files on their way, pictures that wait for the editor, or a text that was typed. */
    hasUnsentWork(): boolean {
      const { progress, newPackName } = frame.store.getState();
      return (
        progress !== null || newPackName !== '' || editing.store.getState().queue !== null || packImport.hasUnsentText()
      );
    },
  };
}

/** The studio on the screen. The search for packs ends with it. */
interface OpenStudio extends Studio {
  discovery: Discovery;
  compact: boolean;
}

export const StudioContext = createContext<OpenStudio | null>(null);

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
