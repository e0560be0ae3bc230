/*
 * Splits the slots of a gallery between panorama blocks and one common grid, and draws both under
 * an optional header for the owner. The style and the slots decide which cells exist; each cell
 * then becomes a picture tile or an empty one. Slots keep their stored numbers throughout, because
 * captions, badges, spans and callbacks are all looked up by them. GIFs are grouped per container:
 * one group for the grid and one for each block.
 */
import { Plus } from 'lucide-react';
import { classes } from '../../../widgets/kit/classes';
import { PROFILE_GALLERY_MAX } from '../../presets/gallery';
import { getGalleryGapPreset } from '../../style/lookups';
import type { Gallery } from '../cardProps';
import { GlassButton } from '../GlassButton';
import { arrangeBlockRows, type DrawnBlock, findFilledSlots, listCells } from './cells';
import { EmptyCell } from './EmptyCell';
import css from './GallerySection.module.css';
import { GalleryTile } from './GalleryTile';
import { getBlockRowColumns, getGalleryContainerClass, getGalleryTileClass } from './geometry';
import { SyncedGalleryBlock } from './SyncedGalleryBlock';
import { useGalleryGifs } from './useGalleryGifs';

/** The photos and GIFs of a card: its panoramas first, then the other tiles in the chosen layout. */
export function GallerySection({ className, ...gallery }: Gallery & { className?: string }) {
  const { slots, style, editable, actions } = gallery;
  const { galleryLayout: layout, galleryGap } = style;
  // Holds slot numbers, not positions: a picture, a gap and a picture give 0 and 2.
  const filled = findFilledSlots(slots);
  const cells = listCells(slots, layout, editable);
  const rows = arrangeBlockRows(style.galleryBlocks, slots);
  const inBlocks = rows.flat().flatMap(({ filledIndices }) => filledIndices);
  // As soon as one block is drawn, the grid keeps only pictures outside the blocks, and empty
  // cells disappear; the owner then adds through the header. With seven pictures and blocks over
  // slots 0 to 5, only slot 6 remains.
  const gridCells = rows.length > 0 ? filled.filter((slot) => !inBlocks.includes(slot)) : cells;
  const firstEmpty = cells.find((slot) => !slots[slot]);
  // Only the grid's cells are passed, since each block runs a group of its own for its tiles.
  const { containerRef, bindingOf } = useGalleryGifs(gallery, gridCells);

  const drawCell = (slot: number) => {
    // The count is that of all cells, including pictures drawn in blocks, and not of the cells in
    // the grid.
    const geometry = getGalleryTileClass(layout, slot, style.galleryTileSpans[slot] ?? 'auto', cells.length);
    const cell = { gallery, slot, geometry };
    // The address is part of the key, so a new picture in the same slot mounts a new tile. Without
    // it, a tile that once failed to load would go on showing the failure icon.
    return slots[slot] ? (
      <GalleryTile key={`${slot} ${slots[slot]}`} {...cell} gifs={bindingOf(slot)} />
    ) : (
      <EmptyCell key={slot} {...cell} isFirst={slot === firstEmpty} />
    );
  };

  return (
    <section
      className={classes(css.section, className)}
      aria-label="Фото и GIF"
      data-qel-profile-gallery="true"
      data-qel-gallery-layout={layout}
      data-qel-gallery-placement={style.galleryPlacement}
      data-qel-gallery-gap={galleryGap}
      data-qel-gallery-border={style.galleryTileBorder}
    >
      {editable && (
        <header className={css.head}>
          <h3>Фото и GIF</h3>
          <span className={css.counter}>
            {filled.length}/{PROFILE_GALLERY_MAX}
          </span>
          {actions.onAddGalleryMedia && filled.length < PROFILE_GALLERY_MAX && (
            <GlassButton
              icon={Plus}
              className={css.add}
              disabled={actions.uploadingGallery}
              onClick={actions.onAddGalleryMedia}
            >
              {actions.uploadingGallery ? 'Загрузка...' : 'Добавить фото / GIF'}
            </GlassButton>
          )}
        </header>
      )}
      {rows.length > 0 && <BlockRows gallery={gallery} rows={rows} />}
      {gridCells.length > 0 && (
        <div
          ref={containerRef}
          className={classes(getGalleryContainerClass(layout, galleryGap), layout === 'polaroid-wall' && css.wall)}
        >
          {gridCells.map(drawCell)}
        </div>
      )}
    </section>
  );
}

function BlockRows({ gallery, rows }: { gallery: Gallery; rows: DrawnBlock[][] }) {
  const { galleryGap, galleryTileAspects } = gallery.style;
  // Two panoramas never touch, even where their own tiles do.
  const gap = galleryGap === 'none' ? css.smallestGap : getGalleryGapPreset(galleryGap).className;

  // The same gap separates the rows and the blocks within a row. The keys are first slots and not
  // positions, so a row keeps its state when another one before it disappears.
  return (
    <div className={classes(css.rows, gap)} data-qel-gallery-blocks="true">
      {rows.map((row, index) => (
        <div
          key={row[0]?.slotIndices[0]}
          className={classes(css.row, gap)}
          style={{ gridTemplateColumns: getBlockRowColumns(row, galleryTileAspects) }}
          data-qel-gallery-row={index}
        >
          {row.map((block) => (
            <SyncedGalleryBlock key={block.slotIndices[0]} gallery={gallery} block={block} />
          ))}
        </div>
      ))}
    </div>
  );
}
