import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import type { MediaPlayerEngine } from './MediaPlayerEngine';
import type { MediaTrack } from './playerState';

/** What a banner needs. It doesn't change while a track merely plays. */
export interface SharedPlayerState {
  /** null until the player has had a track. */
  engine: MediaPlayerEngine | null;
  currentTrack: MediaTrack | null;
  playing: boolean;
}

/** Written by `sharedPlayer` alone. It stands apart for those who must know of a track without loading the engine. */
export const sharedPlayerStore = createStore<SharedPlayerState>(() => ({
  engine: null,
  currentTrack: null,
  playing: false,
}));

/** What stands in the player's link field. It waits there while somebody looks at a chat. */
export const typedLinkStore = createStore<string>(() => '');

export function useSharedStandalonePlayerState(): SharedPlayerState {
  return useStore(sharedPlayerStore);
}

/** Stops and empties the shared player, if there is one. Its settings stay. */
export function resetSharedStandalonePlayerEngine(): void {
  sharedPlayerStore.getState().engine?.clearQueue();
}
