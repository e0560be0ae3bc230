/*
 * Chooses the CSS classes and column widths that give gallery tiles their shape. In the plain
 * grid, the container comes from a table by layout, and a tile comes from a rule over its slot and
 * the cell count, unless it has a span of its own. Blocks go by their column count and preset
 * instead. Blocks side by side share a row in proportion to their aspect ratios. No state is kept,
 * so a result follows from the arguments and the constant tables.
 */
import { clamp } from '../../../core/tools/clamp';
import { classes } from '../../../widgets/kit/classes';
import type { GalleryGapId, GalleryLayoutId, TileSpanId } from '../../presets/gallery';
import { type GalleryBlock, getGalleryBlockAspectRatio } from '../../style/blocks';
import { getGalleryGapPreset } from '../../style/lookups';
import type { ProfileStyle } from '../../style/profileStyle';
import css from './geometry.module.css';

/**
 * Layouts without an entry get three columns from `getGalleryContainerClass`.
 */
const CONTAINERS: Partial<Record<GalleryLayoutId, string>> = {
  strip: css.strip,
  'grid-1': css.oneColumn,
  'panorama-stack': css.oneColumn,
  'grid-2': css.twoColumns,
  'masonry-tall': css.twoColumns,
  triptych: css.twoColumns,
  'polaroid-wall': css.wall,
};

/**
 * With one column a span only changes the tile's ratio, because a tile reaching over two columns
 * would make the grid add a second one.
 */
const SPANS = {
  '1x1': { oneColumn: css.square, grid: css.square },
  '2x1': { oneColumn: css.ratio2x1, grid: classes(css.span2, css.ratio2x1) },
  '3x1': { oneColumn: css.ratio3x1, grid: classes(css.spanAll, css.ratio3x1) },
  '1x2': { oneColumn: css.ratio1x2, grid: classes(css.twoRows, css.min160) },
  '2x2': { oneColumn: css.square, grid: classes(css.span2, css.twoRows, css.square) },
} satisfies Record<Exclude<TileSpanId, 'auto'>, unknown>;

const LARGE = classes(css.span2, css.twoRows, css.min175);
const WIDE = classes(css.span2, css.ratio16x10);

/** The shape of the tile in slot `i` of `n` cells, when it has no span of its own. */
const LAYOUT_RULES = {
  // Strip tiles look the same in every slot, and `getGalleryTileClass` ignores their spans too.
  strip: () => css.stripTile,
  'grid-1': () => css.square,
  'panorama-stack': () => css.ratio16x9,
  'grid-2': () => css.ratio4x5,
  'grid-3': () => css.ratio4x5,
  'polaroid-wall': () => css.ratio4x5,
  featured: (i) => (i === 0 ? LARGE : css.ratio4x5),
  'featured-bottom': (i, n) => {
    // With 6 cells, slot 3 is the large one: a row of three comes before it, and slots 4 and 5
    // stand beside it.
    if (n >= 6 && i === n - 3) return LARGE;
    // A last tile left alone in its row of three fills that row, as slot 3 does when there are 4
    // cells.
    return i === n - 1 && n % 3 === 1 ? classes(css.spanAll, css.ratio16x9) : css.ratio4x5;
  },
  // Slots past the end of the list read as undefined and get the 4:5 shape.
  bento: (i) => [WIDE, css.rowHigh, css.rowHigh, WIDE][i] ?? css.ratio4x5,
  'bento-right': (i) => [css.rowHigh, WIDE, WIDE, css.rowHigh, css.rowHigh, WIDE][i] ?? css.ratio4x5,
  'masonry-tall': (i, n) => {
    // Must come before the next test, which would make slot 8 a tall tile as well (8 % 4 is 0).
    if (i === 8 && n === 9) return WIDE;
    if (i % 4 === 0) return classes(css.twoRows, css.min210);
    return i % 2 === 1 ? css.ratio4x3 : css.ratio3x4;
  },
  'showcase-center': (i) => (i === 0 ? classes(css.spanAll, css.ratio3x2) : css.square),
  'checker-split': (i, n) => {
    if (i === 8 && n === 9) return classes(css.spanAll, css.ratio21x9);
    // Wide, narrow, narrow, wide: 2 + 1 and 1 + 2 columns, so four tiles fill two rows of three.
    return i % 4 === 0 || i % 4 === 3 ? WIDE : css.rowHigh;
  },
  triptych: (i) => (i % 3 === 0 ? classes(css.twoRows, css.min180) : css.ratio4x3),
} satisfies Record<GalleryLayoutId, (i: number, n: number) => string | undefined>;

export function getGalleryContainerClass(layout: GalleryLayoutId, gap: GalleryGapId): string {
  return classes(CONTAINERS[layout] ?? css.threeColumns, getGalleryGapPreset(gap).className);
}

export function getGalleryTileClass(layout: GalleryLayoutId, slot: number, span: TileSpanId, cellCount: number) {
  if (layout === 'strip' || span === 'auto') return LAYOUT_RULES[layout](slot, cellCount);
  return SPANS[span][layout === 'grid-1' || layout === 'panorama-stack' ? 'oneColumn' : 'grid'];
}

export function getBlockGridClass({ cols }: GalleryBlock): string | undefined {
  return [css.oneColumn, css.twoColumns][cols - 1] ?? css.threeColumns;
}

/** `index` counts the drawn tiles of the block. */
export function getBlockTileClass({ presetId, cols }: GalleryBlock, index: number, span: TileSpanId) {
  if (presetId === 'steam-1plus3') return index === 0 ? classes(css.spanAll, css.ratio3x1) : css.square;
  if (cols === 1) return css.square;
  return classes(
    css.square,
    (span === '2x1' || span === '2x2') && css.span2,
    span === '3x1' && css.spanAll,
    (span === '1x2' || span === '2x2') && css.twoRows,
  );
}

/** Widths in proportion to the blocks' shapes, so that blocks side by side come out equally high. */
export function getBlockRowColumns(row: readonly GalleryBlock[], tileAspects: readonly string[]): string {
  // `row` must not be empty, because the `reduce` below has no initial value and would throw. The
  // limits keep a very long or very tall block from squeezing out its neighbours.
  const weights = row.map((block) => clamp(getGalleryBlockAspectRatio(block, tileAspects), 0.25, 4));
  // Fractions that add up to less than 1 would leave a part of the row empty.
  const scale = weights.reduce((sum, weight) => sum + weight) < 1 ? 4 : 1;
  // Weights of 0.25 and 0.5 add up to 0.75, so they become 1fr and 2fr. No weight is under 0.25,
  // so scaling by 4 lifts each to at least 1fr.
  return weights.map((weight) => `minmax(0, ${Number((weight * scale).toFixed(4))}fr)`).join(' ');
}

/** No gaps and the plain border: the tiles of a panorama read as one picture. */
export function isSeamless({ galleryGap, galleryTileBorder }: ProfileStyle): boolean {
  return galleryGap === 'none' && galleryTileBorder === 'rounded';
}

/** The wall of photos keeps its prints apart even then. */
export function joinsTiles(style: ProfileStyle): boolean {
  return isSeamless(style) && style.galleryLayout !== 'polaroid-wall';
}
