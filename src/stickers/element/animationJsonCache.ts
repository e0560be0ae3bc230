import { BoundedCache } from '../../core/tools/boundedCache';

const MAX_CACHED_CHARACTERS = 24 * 1024 * 1024;

const createCache = () =>
  new BoundedCache<string, string>({ maxWeight: MAX_CACHED_CHARACTERS, weigh: (text) => text.length });

/** Cleaned text by URL. Text, because the player changes the object that it is given. */
let animationJsonCache = createCache();

export async function getAnimationJson(url: string, load: () => Promise<string>): Promise<string> {
  // Taken before the wait, so that a download that outlasts a logout doesn't land in the new cache.
  const cache = animationJsonCache;
  const text = cache.get(url) ?? (await load());
  cache.set(url, text);
  return text;
}

export function clearAnimationJsonCache(): void {
  animationJsonCache = createCache();
}
