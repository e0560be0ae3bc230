/*
 * Handles two kinds of drag over the slot board: a tile on its way to another cell, and files from
 * outside. Cells and the board around them share the code that accepts and drops, but only a cell
 * takes tiles, while files may land anywhere. The source and target cells are state of this hook;
 * the move itself is left to the board.
 */
import { type ComponentProps, type DragEvent, useState } from 'react';
import { isImageFileLike } from '../../crop/canonicalFile';
import type { ProfileCustomizerPanelProps } from '../customiserProps';
import type { SlotBoardState } from './useSlotBoard';

/** Tiles dragged between cells, and files dropped from outside. */
export function useSlotDrag(board: SlotBoardState, { locked, onDropGalleryFiles }: ProfileCustomizerPanelProps) {
  const [source, setSource] = useState<number | null>(null);
  const [target, setTarget] = useState<number | null>(null);

  function endDrag() {
    setSource(null);
    setTarget(null);
  }

  /** Tells the browser whether a drop here would be taken. */
  function accept(event: DragEvent, takesTiles: boolean): boolean {
    // Before the drop the browser tells only that there are files, so whether they are pictures is
    // checked later.
    const copies = onDropGalleryFiles && event.dataTransfer.types.includes('Files');
    const moves = takesTiles && source !== null;
    if (!copies && !moves) return false;
    // Also while locked: the browser would leave the page to open a file that nobody claims.
    event.preventDefault();
    const effect = moves ? 'move' : 'copy';
    event.dataTransfer.dropEffect = locked ? 'none' : effect;
    return !locked;
  }

  function drop(event: DragEvent, slot?: number) {
    event.preventDefault();
    // The board around the cell listens too and would take the same drop again, without a slot.
    event.stopPropagation();
    endDrag();
    if (locked) return;

    const pictures = [...event.dataTransfer.files].filter(isImageFileLike);
    if (pictures.length > 0 && onDropGalleryFiles) return onDropGalleryFiles(pictures, slot);

    const payload = event.dataTransfer.getData('text/plain');
    // The pattern matters, as Number('') is 0 and would move the first tile. Any other text falls
    // back to the source, which is this render's value and so outlives endDrag above.
    const from = /^\d+$/.test(payload) ? Number(payload) : source;
    if (from !== null && slot !== undefined) board.moveGallerySlot(from, slot);
  }

  const cellHandlers = (slot: number): ComponentProps<'div'> => ({
    draggable: !locked && Boolean(board.slots[slot]),
    onDragStart(event) {
      event.dataTransfer.setData('text/plain', String(slot));
      event.dataTransfer.effectAllowed = 'move';
      setSource(slot);
      board.deselect();
    },
    onDragOver(event) {
      if (accept(event, true)) setTarget(slot);
    },
    onDragLeave({ currentTarget, relatedTarget }) {
      // The event also fires when the pointer passes onto something inside the cell. The target is
      // cleared only if it is still this cell, because the next one may have claimed it already.
      if (!currentTarget.contains(relatedTarget as Node | null)) setTarget((now) => (now === slot ? null : now));
    },
    onDrop: (event) => drop(event, slot),
    onDragEnd: endDrag,
  });

  const boardHandlers: ComponentProps<'div'> = {
    onDragOver: (event) => accept(event, false),
    onDrop: (event) => drop(event),
  };

  // The cell a tile came from isn't marked, since a drop there changes nothing.
  return { dropTarget: target === source ? null : target, cellHandlers, boardHandlers };
}
