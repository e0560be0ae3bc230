import { browserSignedMedia } from '../../core/session/browserEnvironment';
import { perSession } from '../../core/session/perSession';
import { clearAnimationJsonCache } from '../element/animationJsonCache';
import { createStickerClient } from './stickerClient';

const IDLE_DEADLINE_MS = 1500;
const IDLE_FALLBACK_MS = 120;

/** One client for each session of the page, so that its caches survive a change of layout. */
export const stickersOf = perSession((session) => {
  const client = createStickerClient(session, { signedMedia: browserSignedMedia, events: window, whenIdle });
  session.registerAbility({ onEnd: clearAnimationJsonCache });
  return client;
});

function whenIdle(run: () => void): void {
  if (typeof requestIdleCallback === 'function') requestIdleCallback(run, { timeout: IDLE_DEADLINE_MS });
  else setTimeout(run, IDLE_FALLBACK_MS);
}
