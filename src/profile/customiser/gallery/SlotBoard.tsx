/*
 * Shows the gallery slots as a grid of cells, with a status line above that changes with the
 * current choice. Selection, start cell, number of visible cells and the moves themselves live in
 * `board`; `useSlotDrag` adds dragging on top of the same state. A press on a cell goes to
 * `board`, and the status line then offers the actions that fit: shifting a selected picture, or
 * uploading to a chosen empty cell.
 */
import { ArrowLeft, ArrowRight } from 'lucide-react';
import { useRef } from 'react';
import { Button } from '../../../widgets/kit/Button';
import { IconButton } from '../../../widgets/kit/IconButton';
import { PROFILE_GALLERY_MAX } from '../../presets/gallery';
import { ALL_SLOTS } from '../../style/moveTiles';
import { Group, Note, TextButton } from '../controls/Group';
import { countBoardColumns, hasGaps } from './boardLayout';
import type { GalleryTabProps } from './GalleryTab';
import css from './SlotBoard.module.css';
import { SlotCell } from './SlotCell';
import { useSlotDrag } from './useSlotDrag';

interface SlotBoardProps extends GalleryTabProps {
  onShowPanoramas: () => void;
}

/** A small map of the gallery, on which pictures are selected, moved and deleted. */
export function SlotBoard(props: SlotBoardProps) {
  const { board, draftStyle } = props;
  // Its handlers are needed at two levels, on the grid and on each cell, and `dropTarget` marks
  // the one cell to highlight.
  const drag = useSlotDrag(board, props);
  const cells = useRef<HTMLDivElement>(null);

  // "Отмена" disappears when it is pressed, and would take the keyboard's focus with it.
  const cancel = (slot: number) => {
    // Relies on the cells being direct children of the grid in slot order, so that child 3 is slot
    // 3. The first button inside a cell is its face, not the delete button. A slot without a
    // rendered cell is skipped, and the page does not jump because scrolling is prevented.
    cells.current?.children[slot]?.querySelector('button')?.focus({ preventScroll: true });
    board.clearChoice();
  };

  return (
    <Group
      main
      title={`Расстановка фото (${board.filledCount}/${PROFILE_GALLERY_MAX})`}
      end={hasGaps(board.slots) && <TextButton onClick={board.closeGaps}>Убрать пустые пропуски</TextButton>}
    >
      <div className={css.board}>
        <div className={css.status} aria-live="polite">
          <BoardStatus {...props} onCancelChoice={cancel} />
        </div>
        <div
          {...drag.boardHandlers}
          ref={cells}
          className={css.cells}
          style={{ gridTemplateColumns: `repeat(${countBoardColumns(draftStyle.galleryLayout)}, minmax(0, 1fr))` }}
          data-qel-slot-board="true"
        >
          {ALL_SLOTS.slice(0, board.visibleCount).map((slot) => (
            <SlotCell
              key={slot}
              {...props}
              slot={slot}
              isDropTarget={slot === drag.dropTarget}
              dragHandlers={drag.cellHandlers(slot)}
            />
          ))}
        </div>
        {board.visibleCount < PROFILE_GALLERY_MAX && (
          <TextButton className={css.more} onClick={board.showMoreCells}>
            + Показать ещё ячейки ({board.visibleCount}/{PROFILE_GALLERY_MAX})
          </TextButton>
        )}
      </div>
    </Group>
  );
}

/** What the next press on a cell will do. */
function BoardStatus(props: SlotBoardProps & { onCancelChoice: (slot: number) => void }) {
  const { board, onPickGalleryMedia, onShowPanoramas, onCancelChoice } = props;
  const { selectedSlot, startSlot } = board;

  // Takes the slot as an argument because the focus has to return to the selected picture in one
  // case and to the start cell in the other.
  const cancelButton = (slot: number) => (
    <Button size="small" look="plain" className={css.action} onClick={() => onCancelChoice(slot)}>
      Отмена
    </Button>
  );

  // A selected picture is checked before the start cell, so its actions win if both are set. The
  // arrows stop at the visible cells: with 9 shown, slot 8 cannot go further forward until more
  // cells are opened.
  if (selectedSlot !== null) {
    return (
      <>
        <Note className={css.chosen}>
          Выбрано фото #{selectedSlot + 1} — нажмите на любую ячейку, чтобы переставить
        </Note>
        <IconButton
          look="raised"
          icon={ArrowLeft}
          label="Сдвинуть назад"
          disabled={selectedSlot === 0}
          onClick={() => board.shiftSelected(-1)}
        />
        <IconButton
          look="raised"
          icon={ArrowRight}
          label="Сдвинуть вперёд"
          disabled={selectedSlot >= board.visibleCount - 1}
          onClick={() => board.shiftSelected(1)}
        />
        {cancelButton(selectedSlot)}
      </>
    );
  }

  // Slot 0 is a valid start, hence the comparison with null.
  if (startSlot !== null) {
    const uploadHere = () => {
      // The cell stops being a panorama start, since it is about to receive a single picture.
      // `startSlot` is a constant of this render, so the next line still passes the chosen number
      // after the state has been cleared.
      board.clearStart();
      onPickGalleryMedia?.(startSlot);
    };
    return (
      <>
        <Note className={css.chosen}>Ячейка #{startSlot + 1} — точка 1-й части панорамы</Note>
        {onPickGalleryMedia && (
          <Button size="small" className={css.action} data-qel-slot-upload-single={startSlot} onClick={uploadHere}>
            Загрузить 1 фото / GIF
          </Button>
        )}
        <Button size="small" className={css.action} onClick={onShowPanoramas}>
          К панорамам ↑
        </Button>
        {cancelButton(startSlot)}
      </>
    );
  }

  // Nothing is chosen here, so general help is shown. Where the main pointer is coarse, as on a
  // touch screen, the words about dragging are left out.
  return (
    <Note>
      Нажмите на пустую ячейку — выбрать точку старта панорамы или загрузить фото. Нажмите на фото
      {!matchMedia('(pointer: coarse)').matches && ' (или перетащите)'} — переставить или настроить.
    </Note>
  );
}
