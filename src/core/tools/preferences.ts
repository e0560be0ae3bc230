import { createStore } from 'zustand/vanilla';
import type { TextStorage } from '../platform';
import { type StoredValue, storedValue, type TextForm } from './storedValue';

type Remembered<Value> = Pick<StoredValue<Value>, 'load' | 'save'>;

/** Remembered choices that others follow. */
export interface Preferences<Choices> {
  getState(): Choices;
  /** What the storage holds by now: another page may have changed it. The state of this page stays as it is. */
  load<Name extends keyof Choices>(name: Name): Choices[Name];
  /** Keeps the choices, and notifies the subscribers. */
  set(chosen: Partial<Choices>): void;
  subscribe(listener: (now: Choices, before: Choices) => void): () => void;
}

export function createPreferences<Choices extends object>(
  stored: {
    [Name in keyof Choices]: Remembered<Choices[Name]>;
  },
): Preferences<Choices> {
  const names = Object.keys(stored) as (keyof Choices)[];
  const store = createStore(() => Object.fromEntries(names.map((name) => [name, stored[name].load()])) as Choices);
  return {
    getState: store.getState,
    load: (name) => stored[name].load(),
    subscribe: store.subscribe,
    set(chosen) {
      store.setState(chosen);
      for (const name of names) if (name in chosen) stored[name].save(store.getState()[name]);
    },
  };
}

interface Places<Value> {
  storage: TextStorage;
  /** The most important first. */
  forms: Record<string, TextForm<Value>>;
  otherwise: Value;
}

/** A value that was once kept under several keys: the first one that holds it counts, and all are written. */
export function storedUnderKeys<Value>({ storage, forms, otherwise }: Places<Value>): Remembered<Value> {
  const values = Object.entries(forms).map(([key, form]) =>
    storedValue<Value | undefined>({ storage, key, form, otherwise: undefined }),
  );
  return {
    load: () => {
      for (const value of values) {
        const found = value.load();
        if (found !== undefined) return found;
      }
      return otherwise;
    },
    save: (chosen) => values.map((value) => value.save(chosen)).every(Boolean),
  };
}
