import type { StoreApi } from 'zustand/vanilla';
import type { Message } from '../../../protocol/records';

/** The quoted message as a draft keeps it. */
export type DraftReply = Pick<
  Message,
  | 'id'
  | 'roomId'
  | 'senderId'
  | 'senderUsername'
  | 'senderDisplayName'
  | 'text'
  | 'type'
  | 'fileUrl'
  | 'fileName'
  | 'fileSize'
  | 'fileMime'
  | 'duration'
  | 'createdAt'
>;

export interface Draft {
  text: string;
  replyTo: DraftReply | null;
}

/** Unsent texts by room. Composers show what stands here, so a text that comes back appears by itself. */
export interface DraftStore {
  readonly store: StoreApi<Record<string, Draft>>;
  setDraft(roomId: string, text: string, replyTo: Message | DraftReply | null): void;
  /** A text that could not be sent goes before anything typed meanwhile. */
  giveBack(roomId: string, text: string, replyTo?: Message | DraftReply | null): void;
}
