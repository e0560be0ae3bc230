/*
 * Lists the panoramas of the gallery as rows that can be moved, placed beside or below the
 * previous one, or deleted. The rows come from `inferExistingGalleryBlocks`, which combines the
 * slots with the draft style. Moves and placement changes go back as functions of the latest style
 * and run the same inference again, so that positions mean the same in the edit as on screen.
 * Deletion is left to the caller.
 */
import { ArrowDown, ArrowUp, Trash2 } from 'lucide-react';
import { Button } from '../../../widgets/kit/Button';
import { IconButton } from '../../../widgets/kit/IconButton';
import {
  inferExistingGalleryBlocks,
  reorderGalleryBlocks,
  toggleGalleryBlockPlacement,
} from '../../gallery/blockEdits';
import type { GalleryBlock } from '../../style/blocks';
import { Group } from '../controls/Group';
import css from './BlockList.module.css';
import { describePlacement, describeSlots, nameBlock } from './blockTexts';
import type { GalleryTabProps } from './GalleryTab';
import { SlotPicture } from './SlotPicture';

export function BlockList(props: GalleryTabProps) {
  // The inferred list is what gets numbered and counted, not `draftStyle.galleryBlocks` itself.
  // With no blocks the whole group is left out, heading included.
  const blocks = inferExistingGalleryBlocks(props.board.slots, props.draftStyle);
  if (blocks.length === 0) return null;

  return (
    <Group title={`Собранные панорамы / блоки (${blocks.length})`} data-qel-panorama-blocks-list="true">
      {blocks.map((block, position) => (
        <BlockRow key={block.id} {...props} block={block} position={position} isLast={position === blocks.length - 1} />
      ))}
    </Group>
  );
}

/**
 * `position` counts from zero in the shown list. It numbers the row, and with `isLast` it decides
 * which arrows are disabled.
 */
interface BlockRowProps extends GalleryTabProps {
  block: GalleryBlock;
  position: number;
  isLast: boolean;
}

function BlockRow({
  block,
  position,
  isLast,
  board,
  uploadingGallery,
  onChangeStyle,
  onDeleteGalleryBlock,
}: BlockRowProps) {
  // The first slot of the block supplies the thumbnail. A block with no slots falls back to index
  // -1, which reads as undefined instead of a wrong picture.
  const { id, slotIndices } = block;
  const name = nameBlock(block);
  // The toggle is rendered from the second row on, since the first block has no earlier one to
  // stand beside.
  const beside = block.placement === 'beside';

  // Edits start from the list as it is shown: a block without pictures must not count as a position.
  const edit = (change: (shown: GalleryBlock[]) => GalleryBlock[]) =>
    onChangeStyle((style) => ({ ...style, galleryBlocks: change(inferExistingGalleryBlocks(board.slots, style)) }));
  // For the third row, `position` is 2 and a step of -1 asks for a move from 2 to 1. No bounds are
  // checked here: the arrows are disabled at both ends of the list, which keeps the target inside
  // it.
  const moveBy = (step: number) => edit((shown) => reorderGalleryBlocks(shown, position, position + step));
  // Finds the block by id, unlike a move, which goes by position.
  const togglePlacement = () => edit((shown) => toggleGalleryBlockPlacement(shown, id));
  // The chosen start cell is dropped before the caller is asked to delete, so no start point
  // chosen for the old arrangement stays behind.
  const remove = () => {
    board.clearStart();
    onDeleteGalleryBlock?.(id);
  };

  return (
    <div className={css.row} data-qel-block-item={id}>
      <SlotPicture className={css.picture} url={board.slots[slotIndices[0] ?? -1]} alt={name} />
      <p className={css.texts}>
        <b>
          {position + 1}. {name} ({slotIndices.length})
        </b>
        <span>
          {describeSlots(slotIndices)} • {describePlacement(block, position)}
        </span>
      </p>
      <div className={css.buttons}>
        {position > 0 && (
          <Button
            size="small"
            look={beside ? 'primary' : 'raised'}
            data-qel-block-toggle={id}
            title="Переключить расположение блока (Рядом / Ниже)"
            onClick={togglePlacement}
          >
            {beside ? 'Рядом' : 'Ниже'}
          </Button>
        )}
        <IconButton
          size="small"
          icon={ArrowUp}
          label="Поднять блок выше"
          data-qel-block-up={id}
          disabled={position === 0}
          onClick={() => moveBy(-1)}
        />
        <IconButton
          size="small"
          icon={ArrowDown}
          label="Опустить блок ниже"
          data-qel-block-down={id}
          disabled={isLast}
          onClick={() => moveBy(1)}
        />
        {onDeleteGalleryBlock && (
          <IconButton
            danger
            size="small"
            icon={Trash2}
            label="Удалить весь блок панорамы"
            data-qel-block-delete={id}
            disabled={uploadingGallery}
            onClick={remove}
          />
        )}
      </div>
    </div>
  );
}
