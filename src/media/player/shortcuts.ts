import type { MediaPlayerEngine } from '../engine/MediaPlayerEngine';

type Shortcut = (engine: MediaPlayerEngine) => void;

const SKIP_SEC = 5;

/** What a key does on the player's screen, or null when it belongs to a field or to the browser. */
export function shortcutFor(event: KeyboardEvent): Shortcut | null {
  const { key, code, target } = event;
  const isIn = (selector: string) => target instanceof Element && target.matches(selector);
  if (event.defaultPrevented || event.ctrlKey || event.metaKey || event.altKey) return null;
  if (isIn('input:not([type=range]), textarea, select')) return null;

  if (key === 'ArrowLeft' || key === 'ArrowRight') {
    return isIn('[type=range]') ? null : (engine) => engine.skip(key === 'ArrowLeft' ? -SKIP_SEC : SKIP_SEC);
  }
  if (key === ' ') return (engine) => !event.repeat && engine.togglePlay();
  // On a Russian keyboard the same key types "ь".
  const isM = /^[a-z]$/i.test(key) ? key.toLowerCase() === 'm' : code === 'KeyM';
  return isM ? (engine) => !event.repeat && engine.toggleMute() : null;
}
