interface EscapeEntry {
  id: number;
  close: () => unknown;
}

const escapeStack: EscapeEntry[] = [];
let nextEscapeId = 1;
let listenerInstalled = false;
let blocks = 0;

/** Puts an open overlay on top: the next Escape closes it and nothing else. Returns its removal. */
export function registerEscapeHandler(close: () => unknown): () => void {
  ensureEscapeListener();
  const id = nextEscapeId++;
  escapeStack.push({ id, close });
  return () => {
    const place = escapeStack.findIndex((entry) => entry.id === id);
    if (place >= 0) escapeStack.splice(place, 1);
  };
}

/** Until the returned release, Escape reaches no overlay and nothing in the page. */
export function blockEscape(): () => void {
  blocks += 1;
  return () => {
    blocks -= 1;
  };
}

export function handleGlobalEscape(event: KeyboardEvent): void {
  const top = escapeStack.at(-1);
  // While a text is being composed, Escape belongs to the input method.
  if ((!top && blocks === 0) || event.key !== 'Escape' || event.isComposing) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  try {
    if (blocks === 0) top?.close();
  } catch {
    // The press was meant for this overlay; closing the one below instead would surprise.
  }
}

/** In the capture phase: no field or player of the page may see the key before the top overlay. */
export function ensureEscapeListener(): void {
  if (listenerInstalled || typeof window === 'undefined') return;
  listenerInstalled = true;
  window.addEventListener('keydown', handleGlobalEscape, true);
}

ensureEscapeListener();
