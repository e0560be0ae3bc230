/*
 * Works out the geometry of the slot board: the shape of a cell, the number of columns and of
 * cells on show, and the gaps between pictures. Everything follows from the arguments and the
 * constant tables, with no state. Counting and gap finding trim the list first, so that the empty
 * slots after the last picture don't matter.
 */
import { type GalleryLayoutId, PROFILE_GALLERY_MAX, type TileSpanId } from '../../presets/gallery';
import { type ProfileMedia, padGallerySlots, trimGallerySlots } from '../../style/slots';

const CELLS_IN_A_ROW = 3;
const MIN_CELLS = 9;
const TWO_COLUMN_LAYOUTS: readonly GalleryLayoutId[] = ['grid-2', 'masonry-tall', 'triptych'];

export type CellShape = 'portrait' | 'square' | 'wide' | 'fullRow' | 'tall' | 'large' | LayoutShape;
type LayoutShape = 'featured' | 'landscape' | 'filler' | 'showcase';

const SPAN_SHAPES = {
  '1x1': 'square',
  '2x1': 'wide',
  '3x1': 'fullRow',
  '1x2': 'tall',
  '2x2': 'large',
} satisfies Record<Exclude<TileSpanId, 'auto'>, CellShape>;

/** The slots that a layout gives a shape of their own. */
const LAYOUT_SHAPES: Partial<Record<GalleryLayoutId, Record<number, LayoutShape>>> = {
  featured: { 0: 'featured' },
  bento: { 0: 'landscape', 1: 'filler', 2: 'filler', 3: 'landscape' },
  'bento-right': { 1: 'landscape', 2: 'landscape', 5: 'landscape' },
  'showcase-center': { 0: 'showcase' },
};

/**
 * A span other than auto wins outright. With auto the layout's table is asked, and a layout or
 * slot that it lacks gives portrait.
 */
export function getCellShape(layout: GalleryLayoutId, slot: number, span: TileSpanId = 'auto'): CellShape {
  return span === 'auto' ? (LAYOUT_SHAPES[layout]?.[slot] ?? 'portrait') : SPAN_SHAPES[span];
}

export function countBoardColumns(layout: GalleryLayoutId): number {
  return TWO_COLUMN_LAYOUTS.includes(layout) ? 2 : 3;
}

/** Whole rows, enough for the last picture and one empty cell after it. */
export function countVisibleCells(slots: ProfileMedia, extraRows: number): number {
  // The added 1 is the empty cell: 9 slots in use need 10 cells, so 4 rows and 12 cells, while 8
  // slots still fit into 9.
  const needed = CELLS_IN_A_ROW * Math.ceil((trimGallerySlots(slots).length + 1) / CELLS_IN_A_ROW);
  return Math.min(PROFILE_GALLERY_MAX, Math.max(MIN_CELLS, needed) + CELLS_IN_A_ROW * extraRows);
}

export function hasGaps(slots: ProfileMedia): boolean {
  return trimGallerySlots(slots).includes('');
}

export function withoutGaps(slots: ProfileMedia): string[] {
  return padGallerySlots(slots.filter(Boolean));
}
