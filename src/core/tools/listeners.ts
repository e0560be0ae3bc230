/**
 * Hands each emitted payload to all subscribers synchronously, in the order in which they were
 * added.
 */
export interface Listeners<Payload> {
  /** The returned function ends the subscription. */
  add(listener: (payload: Payload) => void): () => void;
  emit(payload: Payload): void;
}

export function createListeners<Payload>(): Listeners<Payload> {
  const listeners = new Set<(payload: Payload) => void>();
  return {
    add: (listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    emit: (payload) => {
      // Loops over a copy: a listener added meanwhile waits for the next `emit`.
      for (const listener of [...listeners]) listener(payload);
    },
  };
}
