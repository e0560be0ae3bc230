import type { MediaTrack } from './playerState';

export type TransportAction = 'play' | 'pause' | 'next' | 'prev';
export type TransportHandler = (action: TransportAction) => void;

const KEYS = [
  ['play', 'play'],
  ['pause', 'pause'],
  ['nexttrack', 'next'],
  ['previoustrack', 'prev'],
] satisfies [MediaSessionAction, TransportAction][];

/** The page has one set of media keys. They belong to the last claim, and go back to the one before it. */
const claims = new Map<TransportHandler, MediaTrack>();

export function claimMediaSession(handler: TransportHandler, track: MediaTrack): void {
  claims.delete(handler);
  claims.set(handler, track);
  publish();
}

export function releaseMediaSession(handler: TransportHandler): void {
  if (claims.delete(handler)) publish();
}

function publish(): void {
  const session = globalThis.navigator?.mediaSession;
  if (!session) return;
  const [handler, track] = [...claims].at(-1) ?? [];
  try {
    session.metadata = track ? new MediaMetadata({ title: track.title, artist: track.artist || 'Плеер QEL' }) : null;
    for (const [key, action] of KEYS) session.setActionHandler(key, handler ? () => handler(action) : null);
  } catch {
    // Not every platform knows every key.
  }
}
