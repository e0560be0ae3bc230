import type { TextStorage } from '../../platform';
import { createDraftStore, type DraftStore } from '../drafts';
import { unsentMessages } from './unsentMessages';

/**
 * Brings back what somebody wrote, although nobody knows for certain that it was for this server. So texts come as
 * drafts, and only what was sealed already may go out by itself.
 */
export function bringBackTexts(strays: TextStorage[], userId: string, storage: TextStorage, drafts: DraftStore): void {
  for (const stray of strays) {
    const strayDrafts = createDraftStore({ storage: stray, draftKeepsReply: () => true });
    strayDrafts.loadDrafts(userId);
    const found = Object.entries(strayDrafts.store.getState());
    const strayUnsent = unsentMessages(stray, userId);
    const unsent = strayUnsent.load();
    // First: a full storage has no place for both.
    strayDrafts.eraseDrafts();
    strayUnsent.remove();

    for (const [roomId, { text, replyTo }] of found) drafts.giveBack(roomId, text, replyTo);
    for (const { roomId, text, writtenAt } of unsent) if (text) drafts.giveBack(roomId, text, null, writtenAt);
    const sealed = unsent.filter(({ text }) => text === undefined);
    const own = unsentMessages(storage, userId);
    if (sealed.length > 0) own.save([...own.load(), ...sealed]);
  }
}
