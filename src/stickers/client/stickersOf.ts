import { browserSignedMedia } from '../../core/session/browserEnvironment';
import type { Session } from '../../core/session/session';
import { clearAnimationJsonCache } from '../element/animationJsonCache';
import { createStickerClient, type StickerClient } from './stickerClient';

const IDLE_DEADLINE_MS = 1500;
const IDLE_FALLBACK_MS = 120;

const clients = new WeakMap<Session, StickerClient>();

/** One client for each session of the page, so that its caches survive a change of layout. */
export function stickersOf(session: Session): StickerClient {
  const known = clients.get(session);
  if (known) return known;
  const client = createStickerClient(session, { signedMedia: browserSignedMedia, events: window, whenIdle });
  session.registerAbility({ onEnd: clearAnimationJsonCache });
  clients.set(session, client);
  return client;
}

function whenIdle(run: () => void): void {
  if (typeof requestIdleCallback === 'function') requestIdleCallback(run, { timeout: IDLE_DEADLINE_MS });
  else setTimeout(run, IDLE_FALLBACK_MS);
}
