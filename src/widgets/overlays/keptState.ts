import { type SetStateAction, useState } from 'react';
import { useStore } from 'zustand';
import { createStore, type StoreApi } from 'zustand/vanilla';

/** What somebody has done in a dialog; null while it is untouched. It outlives a dialog whose screen goes away. */
export type Kept<Value> = StoreApi<Value | null>;

export function createKept<Value>(): Kept<Value> {
  return createStore<Value | null>(() => null);
}

/** Like `useState`, but the value lies in `kept`: the next dialog that gets the same one goes on with it. */
export function useKeptState<Value>(
  kept: Kept<Value> | undefined,
  first: Value,
): [value: Value, set: (next: SetStateAction<Value>) => void] {
  const [initial] = useState(first);
  const [own] = useState(() => createKept<Value>());
  const store = kept ?? own;
  const set = (next: SetStateAction<Value>) =>
    store.setState((before) => (next instanceof Function ? next(before ?? initial) : next), true);
  return [useStore(store) ?? initial, set];
}
