/** Answers whether it consumed the press. */
type BackHandler = () => boolean;

interface BackEntry {
  id: number;
  handler: BackHandler;
}

const backHandlers: BackEntry[] = [];
let nextBackHandlerId = 1;
let blocks = 0;

/** Puts an open overlay on top: it gets the next back press first. Returns its removal. */
export function registerBackHandler(handler: BackHandler): () => void {
  const id = nextBackHandlerId++;
  backHandlers.push({ id, handler });
  return () => {
    const place = backHandlers.findIndex((entry) => entry.id === id);
    if (place >= 0) backHandlers.splice(place, 1);
  };
}

/** Tells one open overlay from another. */
export function topBackHandler(): unknown {
  return backHandlers.at(-1);
}

/** Until the returned release, a back press counts as consumed and reaches no overlay. */
export function blockBackButton(): () => void {
  blocks += 1;
  return () => {
    blocks -= 1;
  };
}

/** Offers one back press to the open overlays, the newest first. False: nobody wanted it. */
export function invokeTopBackHandler(): boolean {
  if (blocks > 0) return true;
  // A copy: a handler may open or close overlays while we walk.
  return [...backHandlers].reverse().some(({ handler }) => {
    try {
      return handler();
    } catch {
      return false; // a broken overlay must not lock the person in
    }
  });
}
