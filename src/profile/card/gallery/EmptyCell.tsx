/*
 * Draws a slot without a picture inside the same Cell that a filled one uses, so the grid keeps
 * its shape. Editing with an add callback gives a button, editing without one gives a plain icon,
 * and a visitor gets an empty spacer.
 */
import { Image, Plus } from 'lucide-react';
import { classes } from '../../../widgets/kit/classes';
import { Icon } from '../../../widgets/kit/Icon';
import type { ProfileStyle } from '../../style/profileStyle';
import { Cell, type CellProps } from './Cell';
import css from './EmptyCell.module.css';
import { isSeamless } from './geometry';

/** For the owner a place to add a picture; for others an invisible gap. The first empty cell invites. */
export function EmptyCell({ isFirst, ...cell }: CellProps & { isFirst: boolean }) {
  const { style, editable, actions } = cell.gallery;
  const { onAddGalleryMedia, uploadingGallery } = actions;
  const shape = classes(css.empty, cornersOf(style));

  // The button passes the slot, so the caller knows which gap to fill. Its title counts from 1:
  // slot 0 is announced as #1.
  return (
    <Cell {...cell} className={editable ? undefined : css.spacer} data-qel-gallery-empty="true">
      {editable && onAddGalleryMedia && (
        <button
          type="button"
          className={classes(shape, css.add, isFirst && css.first)}
          title={`Добавить фото / GIF в ячейку #${cell.slot + 1}`}
          disabled={uploadingGallery}
          onClick={() => onAddGalleryMedia(cell.slot)}
        >
          <Icon of={Plus} size={isFirst ? 24 : 16} />
          {isFirst && (uploadingGallery ? 'Загрузка...' : 'Фото / GIF')}
        </button>
      )}
      {editable && !onAddGalleryMedia && (
        <span className={shape}>
          <Icon of={Image} size={20} />
        </span>
      )}
    </Cell>
  );
}

function cornersOf(style: ProfileStyle): string | undefined {
  // Seamless tiles are tested first, so even the `pill` border gets no round corners there, which
  // would open holes between touching cells.
  if (isSeamless(style) || style.galleryTileBorder === 'sharp') return undefined;
  return style.galleryTileBorder === 'pill' ? css.pill : css.rounded;
}
