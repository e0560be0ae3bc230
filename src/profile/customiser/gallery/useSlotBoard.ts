/*
 * Holds what is chosen on the slot board and turns presses there into changes of the caller's
 * drafts. The slots are not kept here: each render takes them from the props and checks the stored
 * choices against them. Pictures and their decoration are two separate drafts, so moving a tile or
 * closing gaps must send matching changes to both, or captions would end up on the wrong pictures.
 */
import { useState } from 'react';
import { PROFILE_GALLERY_MAX } from '../../presets/gallery';
import { compactProfileStyleSlots, moveOrSwapProfileStyleSlots } from '../../style/moveTiles';
import { isSlot, moveOrSwapGallerySlot, padGallerySlots } from '../../style/slots';
import type { ProfileCustomizerPanelProps } from '../customiserProps';
import { countVisibleCells, withoutGaps } from './boardLayout';

export type SlotBoardState = ReturnType<typeof useSlotBoard>;

/** What is chosen on the slot board, and what presses there do to the drafts. */
export function useSlotBoard(props: ProfileCustomizerPanelProps) {
  const { user, draftSlots, onChangeSlots, onChangeStyle, onDeleteGalleryMedia } = props;
  const [chosenPicture, setChosenPicture] = useState<number | null>(null);
  const [chosenStart, setChosenStart] = useState<number | null>(null);
  const [panoramaError, setPanoramaError] = useState('');
  const [decorationOpen, setDecorationOpen] = useState(false);
  const [extraRows, setExtraRows] = useState(0);

  // A missing draft falls back to the user's own pictures, while an empty draft counts as it is.
  const slots = padGallerySlots(draftSlots ?? user.profileMedia);
  const filledCount = slots.filter(Boolean).length;
  // The caller fills and empties slots on its own: a choice counts only while its slot still suits it.
  const selectedSlot = chosenPicture !== null && slots[chosenPicture] ? chosenPicture : null;
  const startSlot = chosenStart !== null && !slots[chosenStart] ? chosenStart : null;

  const deselect = () => setChosenPicture(null);

  function clearStart() {
    setChosenStart(null);
    setPanoramaError('');
  }

  function clearChoice() {
    deselect();
    clearStart();
  }

  function moveGallerySlot(from: number, to: number) {
    // A number may come from the text of a drag, so both are checked before either draft is
    // touched.
    if (from === to || !isSlot(from) || !isSlot(to)) return;
    onChangeSlots(moveOrSwapGallerySlot(slots, from, to));
    onChangeStyle((style) => moveOrSwapProfileStyleSlots(style, from, to));
  }

  function pressCell(slot: number) {
    // The two choices below are constants of this render, so clearing first doesn't lose them. It
    // also makes a second press undo the first: the selected tile is moved onto itself, which does
    // nothing, and a start pressed again is not set anew.
    clearChoice();
    if (selectedSlot !== null) {
      moveGallerySlot(selectedSlot, slot);
    } else if (slots[slot]) {
      setChosenPicture(slot);
      setDecorationOpen(true);
    } else if (slot !== startSlot) {
      setChosenStart(slot);
    }
  }

  function shiftSelected(step: -1 | 1) {
    if (selectedSlot === null) return;
    moveGallerySlot(selectedSlot, selectedSlot + step);
    // Slot 0 shifted by 1 now holds the neighbour, so the selection has to go on to slot 1 with
    // its picture.
    setChosenPicture(selectedSlot + step);
  }

  function closeGaps() {
    onChangeSlots(withoutGaps(slots));
    // The old slots go along, because they still show where the gaps were.
    onChangeStyle((style) => compactProfileStyleSlots(style, slots));
    clearChoice();
  }

  function deletePicture(slot: number) {
    const url = slots[slot];
    if (!url) return;
    // A selection on another tile stays.
    if (slot === selectedSlot) deselect();
    // The caller clears the tile's decoration once the picture is really gone.
    onDeleteGalleryMedia?.(url);
  }

  return {
    slots,
    filledCount,
    freeCount: PROFILE_GALLERY_MAX - filledCount,
    visibleCount: countVisibleCells(slots, extraRows),
    selectedSlot,
    startSlot,
    panoramaError,
    decorationOpen,
    setPanoramaError,
    setDecorationOpen,
    showMoreCells: () => setExtraRows(extraRows + 1),
    deselect,
    clearStart,
    clearChoice,
    moveGallerySlot,
    pressCell,
    shiftSelected,
    closeGaps,
    deletePicture,
  };
}
