/*
 * Draws the filled pieces of one panorama in a separate grid, with the same tiles as the rest of
 * the gallery.
 */
import { classes } from '../../../widgets/kit/classes';
import { getGalleryGapPreset } from '../../style/lookups';
import type { Gallery } from '../cardProps';
import type { DrawnBlock } from './cells';
import css from './GallerySection.module.css';
import { GalleryTile } from './GalleryTile';
import { getBlockGridClass, getBlockTileClass, joinsTiles } from './geometry';
import { useGalleryGifs } from './useGalleryGifs';

/** The tiles of one panorama in a grid of their own. Animated ones move as one picture. */
export function SyncedGalleryBlock({ gallery, block }: { gallery: Gallery; block: DrawnBlock }) {
  const { slots, style } = gallery;
  // Each block calls the hook for its own slots, so its GIFs share one clock without waiting for
  // those of other blocks.
  const { containerRef, bindingOf } = useGalleryGifs(gallery, block.filledIndices);
  // Here the gap `none` really closes the tiles, unlike the gap between blocks.
  const gap = getGalleryGapPreset(style.galleryGap).className;

  // The tile's class depends on its position among the filled pieces, whereas its span, key and
  // GIF binding go by slot.
  return (
    <div
      ref={containerRef}
      className={classes(getBlockGridClass(block), gap, joinsTiles(style) && css.joined)}
      data-qel-gallery-block={block.id}
      data-qel-block-preset={block.presetId}
      data-qel-block-placement={block.placement}
    >
      {block.filledIndices.map((slot, index) => (
        <GalleryTile
          key={`${slot} ${slots[slot]}`}
          gallery={gallery}
          slot={slot}
          geometry={getBlockTileClass(block, index, style.galleryTileSpans[slot] ?? 'auto')}
          gifs={bindingOf(slot)}
        />
      ))}
    </div>
  );
}
