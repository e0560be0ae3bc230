import { useSyncExternalStore } from 'react';
import type { MediaPlayerEngine } from './MediaPlayerEngine';
import type { MediaPlayerState } from './playerState';

/** One slice of an engine's state, so that the ticking position redraws only what shows it. It must keep its identity. */
export function useMediaPlayerEngine<Slice>(
  engine: MediaPlayerEngine,
  select: (state: MediaPlayerState) => Slice,
): Slice {
  return useSyncExternalStore(engine.subscribe, () => select(engine.getState()));
}
