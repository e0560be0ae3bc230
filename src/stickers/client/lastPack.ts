import type { StickerPack } from '../../../protocol/stickers';
import type { TextStorage } from '../../core/platform';

const LAST_PACK_STORAGE_KEY = 'qel_last_sticker_pack_id';

/** The pack that was last chosen in the picker. It belongs to the device and outlives a logout. */
export function createLastPack(storage: TextStorage) {
  function readStoredPackId(): string | null {
    try {
      return storage.getItem(LAST_PACK_STORAGE_KEY) || null;
    } catch {
      return null;
    }
  }

  function writeStoredPackId(packId: string): void {
    try {
      storage.setItem(LAST_PACK_STORAGE_KEY, packId);
    } catch {
      // The picker then opens on its first pack.
    }
  }

  function pickInitialPackId(packs: StickerPack[]): string | null {
    const storedId = readStoredPackId();
    const pack =
      packs.find(({ id }) => id === storedId) ?? packs.find(({ stickers }) => stickers.length > 0) ?? packs[0];
    return pack?.id ?? null;
  }

  return { readStoredPackId, writeStoredPackId, pickInitialPackId };
}
