import type { SignedMedia } from '../../core/server/signedMedia';
import type { Session } from '../../core/session/session';
import { createBotSettings } from './botSettings';
import { createLastPack } from './lastPack';
import { createPackActions } from './packActions';
import type { PackChange } from './packChanges';
import { createPackList } from './packList';
import { createStickerCache } from './stickerCache';
import { createStickerFiles } from './stickerFiles';
import { createStickerUrls } from './stickerUrls';
import { createTelegramImport } from './telegramImport';

const STICKERS_UPDATED = 'qel-stickers-updated';

/** What the client needs from the page beyond the session's environment. */
export interface StickerPlatform {
  signedMedia: SignedMedia;
  /** Where "qel-stickers-updated" is raised. */
  events: EventTarget;
  whenIdle(run: () => void): void;
}

/**
 * Everything that screens ask of the server about stickers. Operations throw a `Failure` whose message is the sentence
 * to show; those on packs and files throw an abort error when the account has signed out meanwhile.
 */
export type StickerClient = ReturnType<typeof createStickerClient>;

export function createStickerClient(session: Session, { signedMedia, events, whenIdle }: StickerPlatform) {
  const { server, storage } = session.environment;
  const cache = createStickerCache(server);
  const urls = createStickerUrls(server, signedMedia);
  const { applyChange, ...packList } = createPackList(server, cache);
  const { rememberFile, ...files } = createStickerFiles({ server, cache, urls, whenIdle });

  function onChange(change: PackChange): void {
    applyChange(change);
    events.dispatchEvent(new Event(STICKERS_UPDATED));
  }

  function clearStickerApiCache(): void {
    cache.clear();
    signedMedia.clearSignedMediaCache();
  }
  session.registerAbility({ onEnd: clearStickerApiCache });

  return {
    /** Screens read it; only the client writes it. */
    store: cache.store,
    getStickerLimits: () => cache.store.getState().limits,
    /** For work that outlasts its screen: the result tells whether the present account is still signed in. */
    watchAccount(): () => boolean {
      const account = cache.current();
      return () => cache.current() === account;
    },
    /** This device has changed a pack, and the store already shows it. For lists kept elsewhere, such as a search. */
    onStickersUpdated(listener: () => void): () => void {
      events.addEventListener(STICKERS_UPDATED, listener);
      return () => events.removeEventListener(STICKERS_UPDATED, listener);
    },
    ...packList,
    ...createPackActions({ server, cache, rememberFile, onChange, ...packList, ...files }),
    ...files,
    ...urls,
    ...createLastPack(storage),
    ...createTelegramImport(server),
    ...createBotSettings(server),
  };
}
