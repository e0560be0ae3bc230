import type { TextStorage } from '../platform';

/** How a value looks in the storage. */
export interface TextForm<Value> {
  /** Undefined, or an error, when the text means nothing: then the default counts. */
  read(text: string): Value | undefined;
  /** Null for a value that needs no place: then nothing stays in the storage. */
  write(value: Value): string | null;
}

export interface StoredValue<Value> {
  load(): Value;
  /** False when the storage refuses: then the caller's own copy holds until the page ends. */
  save(value: Value): boolean;
  remove(): void;
}

interface Place<Value> {
  storage: Pick<TextStorage, 'getItem' | 'setItem' | 'removeItem'>;
  key: string;
  form: TextForm<Value>;
  otherwise: Value;
}

/** A value that outlives the page. Private windows and full disks make storage throw; here nothing does. */
export function storedValue<Value>({ storage, key, form, otherwise }: Place<Value>): StoredValue<Value> {
  return {
    load: () => {
      try {
        const text = storage.getItem(key);
        return text === null ? otherwise : (form.read(text) ?? otherwise);
      } catch {
        return otherwise;
      }
    },
    save: (value) =>
      attempt(() => {
        const text = form.write(value);
        if (text === null) storage.removeItem(key);
        else storage.setItem(key, text);
      }),
    remove: () => void attempt(() => storage.removeItem(key)),
  };
}

function attempt(change: () => void): boolean {
  try {
    change();
    return true;
  } catch {
    return false;
  }
}

export const plainText: TextForm<string> = { read: (text) => text || undefined, write: String };

/** "1" and "0". */
export const flag: TextForm<boolean> = {
  read: (text) => ({ '1': true, '0': false })[text],
  write: (isOn) => (isOn ? '1' : '0'),
};

export function oneOf<const Value extends string | number>(values: readonly Value[]): TextForm<Value> {
  return { read: (text) => values.find((value) => String(value) === text), write: String };
}

/** `read` gets whatever lies there: an older version wrote it, or a person. */
export function json<Value>(read: (stored: unknown) => Value | undefined): TextForm<Value> {
  return { read: (text) => read(JSON.parse(text)), write: (value) => JSON.stringify(value) };
}

/** Without the entries that mean nothing. */
export function listOf<Entry>(isEntry: (stored: unknown) => stored is Entry): TextForm<Entry[]> {
  const { read } = json((stored) => (Array.isArray(stored) ? stored.filter(isEntry) : undefined));
  return { read, write: (list) => (list.length > 0 ? JSON.stringify(list) : null) };
}
