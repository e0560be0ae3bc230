const MAX_CACHED_CHARACTERS = 24 * 1024 * 1024;

/** Cleaned text by URL, least recently used first. Text, because the player changes the object that it is given. */
let animationJsonCache = new Map<string, string>();

export async function getAnimationJson(url: string, load: () => Promise<string>): Promise<string> {
  // Taken before the wait, so that a download that outlasts a logout doesn't land in the new cache.
  const cache = animationJsonCache;
  const text = cache.get(url) ?? (await load());
  setCachedAnimationJson(cache, url, text);
  return text;
}

export function clearAnimationJsonCache(): void {
  animationJsonCache = new Map();
}

function setCachedAnimationJson(cache: Map<string, string>, url: string, text: string): void {
  cache.delete(url);
  cache.set(url, text);
  let characters = 0;
  for (const [cachedUrl, cached] of [...cache].reverse()) {
    characters += cached.length;
    if (characters > MAX_CACHED_CHARACTERS) cache.delete(cachedUrl);
  }
}
