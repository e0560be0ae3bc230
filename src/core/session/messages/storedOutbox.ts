import type { KeptAtLogout, SessionCore } from '../sessionContext';
import { onlySealed, type UnsentMessage, unsentMessages } from './unsentMessages';

/** The storage takes longer than the sealing, and would come between a press and the other's screen. */
const SAVE_AFTER_MS = 50;

/**
 * What waits to be sent, as it lies on the device. The pages of a browser share it: each looks after its own messages,
 * and after those of pages that have gone.
 */
export interface StoredOutbox {
  saveSoon(): void;
  /** The page may go away: stores what has just changed. */
  flush(): void;
  /** Takes up what pages left behind that have gone. */
  load(userId: string): void;
  /** Takes up what other pages leave behind, once they go. */
  followOtherPages(): void;
  /** Signing out: what may stay on the device no longer waits for this page, which may stand at the form for long. */
  leaveBehind(kept: KeptAtLogout): void;
}

interface Owner {
  /** The messages of this page. */
  own(): UnsentMessage[];
  takeUp(left: UnsentMessage[]): void;
}

export function createStoredOutbox({ environment, store }: SessionCore, { own, takeUp }: Owner): StoredOutbox {
  const { storage, pages, clock, visibility } = environment;
  const awaitedPages = new Set<string>();
  const getUserId = () => store.getState().user?.id;

  let cancelSave: (() => void) | undefined;
  const save = () => {
    cancelSave?.();
    cancelSave = undefined;
    const userId = getUserId();
    if (!userId) return;
    const stored = unsentMessages(storage, userId);
    const others = stored.load().filter(({ page }) => page !== pages.own);
    stored.save([...others, ...own().map((unsent) => ({ ...unsent, page: pages.own }))]);
  };

  const takeUpFrom = (userId: string, gone: string | undefined) => {
    const stored = unsentMessages(storage, userId);
    const left = stored.load().filter(({ page }) => page === gone);
    if (left.length === 0) return;
    takeUp(left.map(({ page, ...unsent }) => ({ ...unsent, writtenAt: unsent.writtenAt ?? 0 })));
    stored.save(stored.load().filter(({ page }) => page !== gone));
    save();
  };

  /** An open page sends its messages itself. */
  const followOtherPages = () => {
    const userId = getUserId();
    if (!userId) return;
    for (const { page } of unsentMessages(storage, userId).load()) {
      if (!page || page === pages.own || awaitedPages.has(page)) continue;
      awaitedPages.add(page);
      pages.whenGone(page, () => {
        awaitedPages.delete(page);
        if (getUserId() === userId) {
          takeUpFrom(userId, page);
          return true;
        }
        // Whoever has signed in since may have written there too.
        followOtherPages();
        return false;
      });
    }
  };

  return {
    saveSoon: () => {
      if (visibility.isForeground()) cancelSave ??= clock.after(SAVE_AFTER_MS, save);
      else save();
    },
    flush: () => cancelSave && save(),
    load: (userId) => {
      for (const page of [undefined, pages.own]) takeUpFrom(userId, page);
      followOtherPages();
    },
    followOtherPages,
    leaveBehind: (kept) => {
      const userId = getUserId();
      if (!userId) return;
      const stored = unsentMessages(storage, userId);
      // Of a page that has gone, as it were.
      const page = `${pages.own}-${clock.now()}`;
      const left = stored.load().map((unsent) => (unsent.page === pages.own ? { ...unsent, page } : unsent));
      if (kept === 'nothing') stored.remove();
      else stored.save(kept === 'everything' ? left : left.flatMap(onlySealed));
    },
  };
}
