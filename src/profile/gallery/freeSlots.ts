/*
 * Finds where new pictures can go in the gallery without overwriting one. The search for a place
 * tries start slots one by one through the same check that judges a start slot on its own, so both
 * agree on what fits. Slots count from 0 in the code and from 1 in the error texts, and an empty
 * URL means a free slot.
 */
import { PROFILE_GALLERY_MAX } from '../presets/gallery';
import { ALL_SLOTS } from '../style/moveTiles';
import { isSlot, type ProfileMedia, padGallerySlots, trimGallerySlots } from '../style/slots';

export type SlotFit =
  | { ok: true; targetIndices: number[] }
  | { ok: false; reason: 'out_of_bounds'; error: string }
  | { ok: false; reason: 'occupied_start' | 'conflict'; conflictSlot: number; error: string };

export function findEmptySlots(slots: ProfileMedia): number[] {
  const padded = padGallerySlots(slots);
  return ALL_SLOTS.filter((slot) => !padded[slot]);
}

/** After the last picture if there is room, else in the first gap that is long enough, else scattered. */
export function findTargetIndicesForSlices(slots: ProfileMedia, count: number): number[] | null {
  const empty = findEmptySlots(slots);
  if (empty.length < count) return null;

  // With A.CD and a count of 2, the first try is slot 4, after D; the gap at slot 1 is tried only
  // if the end has no room.
  for (const start of [trimGallerySlots(slots).length, ...empty]) {
    const fit = canFitPanoramaAtSlot(slots, start, count);
    if (fit.ok) return fit.targetIndices;
  }
  return empty.slice(0, count);
}

export function getNextAutoPanoramaStartSlot(slots: ProfileMedia, count = 1): number | null {
  // The slots behind this start may be scattered, so it doesn't promise a consecutive run.
  return findTargetIndicesForSlices(slots, count)?.[0] ?? null;
}

/** Whether `count` consecutive slots from `start` are empty. People count slots from 1. */
export function canFitPanoramaAtSlot(slots: ProfileMedia, start: number, count: number): SlotFit {
  if (!isSlot(start)) {
    const error = `Некорректная стартовая ячейка (допустимо от #1 до #${PROFILE_GALLERY_MAX}).`;
    return { ok: false, reason: 'out_of_bounds', error };
  }

  const padded = padGallerySlots(slots);
  if (padded[start]) {
    const error = `Ячейка #${start + 1} уже занята. Выберите пустую ячейку, чтобы не перезаписать старое фото.`;
    return { ok: false, reason: 'occupied_start', conflictSlot: start, error };
  }

  const remaining = PROFILE_GALLERY_MAX - start;
  // Must come before the slice below, which would silently return fewer slots than asked for at
  // the end of the gallery.
  if (count > remaining) {
    const error = `С ячейки #${start + 1} не помещается ${count} фрагм. (до конца витрины осталось ${remaining}). Выберите ячейку раньше.`;
    return { ok: false, reason: 'out_of_bounds', error };
  }

  const targetIndices = ALL_SLOTS.slice(start, start + count);
  const conflictSlot = targetIndices.find((slot) => padded[slot]);
  if (conflictSlot !== undefined) {
    const error = `С ячейки #${start + 1} не помещается: ячейка #${conflictSlot + 1} уже занята. Старое фото сохранено — выберите другую пустую ячейку.`;
    return { ok: false, reason: 'conflict', conflictSlot, error };
  }
  return { ok: true, targetIndices };
}
