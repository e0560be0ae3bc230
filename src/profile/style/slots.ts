import { readList, readText } from '../../../protocol/untrusted';
import { PROFILE_GALLERY_MAX } from '../presets/gallery';

/** The picture of each gallery slot; the empty text for an empty one. */
export type ProfileMedia = readonly string[];

export function isSlot(input: unknown): input is number {
  return typeof input === 'number' && Number.isInteger(input) && input >= 0 && input < PROFILE_GALLERY_MAX;
}

/** One entry for every slot, whatever the input holds. */
export function readPerSlot<Entry>(input: unknown, read: (entry: unknown) => Entry): Entry[] {
  const list = readList(input);
  return Array.from({ length: PROFILE_GALLERY_MAX }, (_, slot) => read(list[slot]));
}

/** The working form: all slots. */
export function padGallerySlots(input?: unknown): string[] {
  return readPerSlot(input, (url) => readText(url).trim());
}

/** The stored form: without the empty slots at the end. */
export function trimGallerySlots(input: unknown): string[] {
  const slots = padGallerySlots(input);
  return slots.slice(0, slots.findLastIndex(Boolean) + 1);
}

export function swapArraySlot<Entry>(list: readonly Entry[], a: number, b: number): Entry[] {
  const copy = list.slice(0, PROFILE_GALLERY_MAX);
  const [first, second] = [copy[a], copy[b]];
  return first === undefined || second === undefined ? copy : copy.with(a, second).with(b, first);
}

export function moveOrSwapGallerySlot(slots: ProfileMedia, a: number, b: number): string[] {
  return swapArraySlot(padGallerySlots(slots), a, b);
}

/** Keeps the draft's arrangement while pictures come and go on the server. A single new one takes `preferredSlot`. */
export function reconcileDraftSlots(
  draftSlots: ProfileMedia,
  serverSlots: unknown,
  preferredSlot?: number | null,
): string[] {
  const stored = padGallerySlots(serverSlots);
  const draft = padGallerySlots(draftSlots).map((url) => (stored.includes(url) ? url : ''));
  const added = new Set(stored.filter((url) => url && !draft.includes(url)));

  for (const url of added) {
    const candidates = [added.size === 1 ? preferredSlot : undefined, stored.indexOf(url), draft.indexOf('')];
    const slot = candidates.filter(isSlot).find((candidate) => !draft[candidate]);
    if (slot !== undefined) draft[slot] = url;
  }
  return draft;
}
