import type { TextStorage } from '../../platform';

/** A typed text that may not have reached the server when the client went away. */
export interface UnsentText {
  roomId: string;
  text: string;
  mark?: string;
  after: number;
}

const keyOf = (userId: string) => `qel_unsent_${userId}`;

export function readUnsent(storage: TextStorage, userId: string): UnsentText[] {
  try {
    const stored: unknown = JSON.parse(storage.getItem(keyOf(userId)) ?? '[]');
    return Array.isArray(stored) ? stored.filter(isUnsentText) : [];
  } catch {
    return [];
  }
}

export function writeUnsent(storage: TextStorage, userId: string, unsent: UnsentText[]): void {
  try {
    if (unsent.length > 0) storage.setItem(keyOf(userId), JSON.stringify(unsent));
    else storage.removeItem(keyOf(userId));
  } catch {
    // As long as the client runs, it remembers them itself.
  }
}

function isUnsentText(entry: unknown): entry is UnsentText {
  const { roomId, text, after } = (entry ?? {}) as Partial<UnsentText>;
  return typeof roomId === 'string' && typeof text === 'string' && typeof after === 'number';
}
