/*
 * Draws one cell of the slot board: its picture or an invitation, its number, its sticker and a
 * delete button. The cell keeps no state; it derives its look from `board` and the draft style and
 * reports presses back to `board`. The order of the checks in `getLook` and `EmptyCellText`
 * decides what is shown when several conditions hold at once.
 */
import { Plus, Scissors, Trash2 } from 'lucide-react';
import type { ComponentProps } from 'react';
import { classes } from '../../../widgets/kit/classes';
import { EmojiIcon } from '../../../widgets/kit/EmojiIcon';
import { Icon } from '../../../widgets/kit/Icon';
import { getGalleryTileBadgePreset } from '../../style/lookups';
import { getCellShape } from './boardLayout';
import type { GalleryTabProps } from './GalleryTab';
import css from './SlotCell.module.css';
import { SlotPicture } from './SlotPicture';

interface SlotCellProps extends GalleryTabProps {
  slot: number;
  isDropTarget: boolean;
  dragHandlers: ComponentProps<'div'>;
}

export function SlotCell(props: SlotCellProps) {
  const { slot, board, draftStyle, dragHandlers, onDeleteGalleryMedia } = props;
  // An empty string and a missing entry both count as an empty cell.
  const url = board.slots[slot];
  const isStart = slot === board.startSlot;
  const shape = getCellShape(draftStyle.galleryLayout, slot, draftStyle.galleryTileSpans[slot]);
  // The sticker is drawn on filled cells only, so a badge stored for an empty slot stays invisible
  // here.
  const badge = getGalleryTileBadgePreset(draftStyle.galleryTileBadges[slot]);
  // The delete button sits next to the face and not inside it, because HTML does not allow a
  // button within a button.
  const deleteLabel = `Удалить фото из ячейки #${slot + 1}`;

  return (
    <div
      {...dragHandlers}
      className={classes(css.cell, css[shape], css[getLook(props)])}
      data-qel-builder-slot={slot}
      data-qel-builder-occupied={Boolean(url)}
      data-qel-panorama-start={isStart || undefined}
    >
      <button
        type="button"
        className={css.face}
        aria-pressed={isStart || slot === board.selectedSlot}
        onClick={() => board.pressCell(slot)}
      >
        {url && <SlotPicture className={css.picture} url={url} alt={`Слот ${slot + 1}`} />}
        <span className={css.number}>#{slot + 1}</span>
        {url && badge.emoji && <span className={css.badge}>{badge.emoji}</span>}
        {!url && <EmptyCellText {...props} />}
      </button>
      {url && onDeleteGalleryMedia && (
        <button
          type="button"
          className={css.delete}
          title={deleteLabel}
          aria-label={deleteLabel}
          onClick={() => board.deletePicture(slot)}
        >
          <Icon of={Trash2} size={16} />
        </button>
      )}
    </div>
  );
}

/**
 * The result is a class name in the style module. Being selected beats being the start, and a drop
 * target is highlighted whether or not it holds a picture.
 */
function getLook({ slot, board, isDropTarget }: SlotCellProps) {
  if (slot === board.selectedSlot) return 'selected';
  if (slot === board.startSlot) return 'start';
  if (isDropTarget) return 'dropTarget';
  if (board.slots[slot]) return 'filled';
  // While a picture is selected, empty cells are marked as places it can go to.
  return board.selectedSlot === null ? 'empty' : 'available';
}

function EmptyCellText({ slot, board, uploadingGallery }: SlotCellProps) {
  // Comes before the start check: with a picture selected, a press means moving it, so even the
  // start cell invites the move.
  if (board.selectedSlot !== null) return <span>Поставить сюда</span>;
  if (slot === board.startSlot) {
    return (
      <>
        <b className={css.startText}>
          <EmojiIcon text="✂️ " icon={Scissors} />
          Старт #{slot + 1}
        </b>
        <span>1-я часть</span>
      </>
    );
  }
  return (
    <>
      <Icon of={Plus} size={20} />
      <span>{uploadingGallery ? '...' : 'Старт / +'}</span>
    </>
  );
}
