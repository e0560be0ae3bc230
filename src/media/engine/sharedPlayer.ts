/*
 * Creates the standalone player's engine on demand and connects it to the rest of the page. Its
 * track and playing flag are copied into a small store for readers outside, another player's start
 * pauses it, and the end of a session clears both its queue and the typed link.
 */
import { browserSession } from '../../core/session/assembly/browserSession';
import { browserMediaAccess } from '../links/browserMediaAccess';
import { MediaPlayerEngine } from './MediaPlayerEngine';
import { sharedPlayerStore, typedLinkStore } from './sharedPlayerState';
import { takeTurns } from './takeTurns';

export const SHARED_PLAYER_MEDIA_ID = 'player';

let sharedEngine: MediaPlayerEngine | undefined;

/** The standalone player's engine: made at the first call, alive as long as the page, emptied with the session. */
export function getSharedStandalonePlayerEngine(): MediaPlayerEngine {
  sharedEngine ??= createSharedEngine();
  return sharedEngine;
}

function createSharedEngine(): MediaPlayerEngine {
  const engine = new MediaPlayerEngine(browserMediaAccess);
  engine.subscribe(() => {
    const { currentTrack, playing } = engine.getState();
    const shown = sharedPlayerStore.getState();
    // Position updates notify too. Without this check each would put a new object into the store
    // and wake its readers.
    if (currentTrack === shown.currentTrack && playing === shown.playing) return;
    sharedPlayerStore.setState({ engine, currentTrack, playing });
  });
  takeTurns(SHARED_PLAYER_MEDIA_ID, engine, () => engine.pause());
  browserSession.registerAbility({
    onEnd: () => {
      engine.clearQueue();
      // The state is a bare string, so it is replaced whole instead of being merged like an
      // object.
      typedLinkStore.setState('', true);
    },
  });
  return engine;
}
