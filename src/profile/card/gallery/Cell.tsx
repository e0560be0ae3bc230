import type { ComponentProps } from 'react';
import { classes } from '../../../widgets/kit/classes';
import { getTileAspectRatio } from '../../style/aspects';
import type { Gallery } from '../cardProps';
import css from './Cell.module.css';

export interface CellProps {
  gallery: Gallery;
  slot: number;
  /** The classes that give the cell its place and its shape in the grid. */
  geometry: string | undefined;
}

/** The box of one slot, filled or empty. Its size never depends on what it holds. */
export function Cell({
  gallery,
  slot,
  geometry,
  className,
  style,
  ...attributes
}: CellProps & Omit<ComponentProps<'div'>, 'slot'>) {
  const { galleryLayout, galleryTileSpans, galleryTileAspects } = gallery.style;
  const span = galleryTileSpans[slot];
  const tilt = galleryLayout === 'polaroid-wall' && (slot % 2 === 0 ? css.tiltLeft : css.tiltRight);

  return (
    <div
      {...attributes}
      className={classes(css.cell, geometry, tilt, className)}
      style={{ ...style, aspectRatio: getTileAspectRatio(galleryTileAspects[slot]) }}
      data-qel-gallery-slot={slot}
      data-qel-tile-span={span === 'auto' ? undefined : span}
    />
  );
}
