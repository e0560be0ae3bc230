import type { StickerPack } from '../../../protocol/stickers';
import type { TextStorage } from '../../core/platform';
import { plainText, storedValue } from '../../core/tools/storedValue';

/** The pack that was last chosen in the picker. It belongs to the device and outlives a logout. */
export function createLastPack(storage: TextStorage) {
  const storedId = storedValue({ storage, key: 'qel_last_sticker_pack_id', form: plainText, otherwise: '' });

  function pickInitialPackId(packs: StickerPack[]): string | null {
    const lastId = storedId.load();
    const pack = packs.find(({ id }) => id === lastId) ?? packs.find(({ stickers }) => stickers.length > 0) ?? packs[0];
    return pack?.id ?? null;
  }

  return { readStoredPackId: storedId.load, writeStoredPackId: storedId.save, pickInitialPackId };
}
