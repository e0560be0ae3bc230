/*
 * Builds functions that turn one pack list into the next, one kind for each edit. A change
 * captures only its pack, sticker or id and never alters the list it is given, so the same change
 * can be run over several lists. Packs that an edit doesn't concern keep their object identity.
 */
import type { Sticker, StickerPack } from '../../../protocol/stickers';

/** What a successful request does to the pack list. It may be applied to a list that holds it already. */
export type PackChange = (packs: StickerPack[]) => StickerPack[];

export function packCreated(pack: StickerPack): PackChange {
  return (packs) => (packs.some(({ id }) => id === pack.id) ? packs : [pack, ...packs]);
}

/**
 * A pack that isn't listed stays out: this replaces in place and never adds.
 */
export function packReplaced(pack: StickerPack): PackChange {
  return (packs) => packs.map((listed) => (listed.id === pack.id ? pack : listed));
}

/**
 * Removing first makes a repeat harmless: subscribing to A turns [A, B] into [B, A], and a second
 * run gives [B, A] again.
 */
export function packSubscribed(pack: StickerPack): PackChange {
  return (packs) => [...packRemoved(pack.id)(packs), pack];
}

export function packRemoved(packId: string): PackChange {
  return (packs) => packs.filter(({ id }) => id !== packId);
}

export function stickerAdded(packId: string, sticker: Sticker): PackChange {
  return (packs) =>
    packs.map((pack) =>
      pack.id === packId && !holds(pack, sticker.id) ? { ...pack, stickers: [...pack.stickers, sticker] } : pack,
    );
}

/**
 * Looks through all packs, since the caller gives no pack id.
 */
export function stickerRemoved(stickerId: string): PackChange {
  return (packs) =>
    packs.map((pack) =>
      holds(pack, stickerId) ? { ...pack, stickers: pack.stickers.filter(({ id }) => id !== stickerId) } : pack,
    );
}

function holds(pack: StickerPack, stickerId: string): boolean {
  return pack.stickers.some(({ id }) => id === stickerId);
}
