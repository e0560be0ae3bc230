import type { Message } from '../../protocol/records';
import type { SealedMessage } from './entitlement';
import type { Seat } from './town';

/** Every text, file name and password holds this word: where it can be read on the server, something has leaked. */
export const SECRET_WORD = 'тайна';

export interface Written {
  number: number;
  roomId: string;
  authorId: string;
  /** Where it was written: there it may return to the draft. */
  seat: Seat;
  /** What it may say: several texts while nobody knows which of two changes came last. */
  texts: string[];
  file?: { name: string; bytes: Uint8Array };
  /** Of a forwarded message: the number that it still says. */
  copyOf?: number;
  /** The message in which it was first read. It may never show in another one. */
  messageId?: string;
  sealed?: SealedMessage;
  fate: 'under way' | 'sent' | 'refused' | 'erased' | 'unsure';
  /** Nothing disturbed it: it can't have returned to the draft. */
  isSure: boolean;
}

/** What people have written, by number. */
export type Ledger = Map<number, Written>;

/** Notes and stickers have no text, so that their file names say it. */
export function numberOf({ text, fileName }: Pick<Message, 'text' | 'fileName'>): number {
  return Number((text || fileName).match(new RegExp(`${SECRET_WORD} (\\d+)`))?.[1] ?? Number.NaN);
}

export function findWritten(ledger: Ledger, message: Message): Written | undefined {
  const number = numberOf(message);
  if (!message.forwardedFrom) return ledger.get(number);
  const { roomId, senderId } = message;
  const copies = [...ledger.values()].filter(
    (written) => written.copyOf && written.roomId === roomId && written.authorId === senderId,
  );
  return (
    copies.find(({ messageId }) => messageId === message.id) ??
    copies.find(({ messageId, copyOf }) => !messageId && copyOf === number)
  );
}

/** A message that this person could change. */
export function findOwn(ledger: Ledger, roomId: string, authorId: string, isWanted: (written: Written) => boolean) {
  return [...ledger.values()].findLast(
    (written) =>
      written.roomId === roomId &&
      written.authorId === authorId &&
      written.messageId &&
      written.fate === 'sent' &&
      isWanted(written),
  );
}
