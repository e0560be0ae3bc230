import type { TextStorage } from '../../platform';
import { listOf, type StoredValue, storedValue } from '../../tools/storedValue';

/** A typed text that may not have reached the server when the client went away. */
export interface UnsentText {
  roomId: string;
  text: string;
  mark?: string;
  after: number;
  /** The page that looks after it. */
  page?: string;
}

export function unsentTexts(storage: TextStorage, userId: string): StoredValue<UnsentText[]> {
  return storedValue({ storage, key: `qel_unsent_${userId}`, form: listOf(isUnsentText), otherwise: [] });
}

function isUnsentText(entry: unknown): entry is UnsentText {
  const { roomId, text, after } = (entry ?? {}) as Partial<UnsentText>;
  return typeof roomId === 'string' && typeof text === 'string' && typeof after === 'number';
}
