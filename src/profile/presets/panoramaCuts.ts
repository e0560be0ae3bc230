/*
 * Describes how one picture is cut into gallery tiles: the grid of the cut, the number of pieces,
 * and the gallery settings that let the pieces join up again. The layout, gap and span ids are
 * typed by the gallery tables, so removing a row there that a cut recommends breaks the compile
 * here.
 */
import type { GalleryGapId, GalleryLayoutId, TileSpanId } from './gallery';
import type { HintedPreset } from './preset';

export interface PanoramaCutPreset extends HintedPreset {
  cols: number;
  rows: number;
  /**
   * Not always `cols` × `rows`: "3x2" has 3 × 2 = 6 pieces, but "steam-1plus3" has only 4, its
   * first tile taking the whole top row of three columns.
   */
  totalSlices: number;
  /**
   * The column count of this layout equals `cols` in each row, as "grid-2" does for 2x1 and 2x3.
   * With another count the pieces would wrap in the wrong places.
   */
  recommendedLayout: GalleryLayoutId;
  /**
   * "none" in every row, since a gap would show as a seam through the picture.
   */
  recommendedGap: GalleryGapId;
  /** In tile order; tiles beyond the list are "auto". */
  recommendedSpans?: readonly TileSpanId[];
}

export type PanoramaCutId = (typeof PANORAMA_CUT_PRESETS)[number]['id'];

/** The ways to cut one picture into tiles. */
export const PANORAMA_CUT_PRESETS = [
  {
    id: '3x1',
    name: 'Панорама 3×1',
    hint: '3 горизонтальных фрагмента',
    cols: 3,
    rows: 1,
    totalSlices: 3,
    recommendedLayout: 'grid-3',
    recommendedGap: 'none',
  },
  {
    id: '2x1',
    name: 'Диптих 2×1',
    hint: '2 широких фрагмента',
    cols: 2,
    rows: 1,
    totalSlices: 2,
    recommendedLayout: 'grid-2',
    recommendedGap: 'none',
  },
  {
    id: '3x2',
    name: 'Сетка 3×2',
    hint: '6 частей панорамы',
    cols: 3,
    rows: 2,
    totalSlices: 6,
    recommendedLayout: 'grid-3',
    recommendedGap: 'none',
  },
  {
    id: '3x3',
    name: 'Постер 3×3',
    hint: '9 частей на всю витрину',
    cols: 3,
    rows: 3,
    totalSlices: 9,
    recommendedLayout: 'grid-3',
    recommendedGap: 'none',
  },
  {
    id: 'steam-1plus3',
    name: 'Steam 1+3',
    hint: 'Широкий верх + 3 опоры',
    cols: 3,
    rows: 2,
    totalSlices: 4,
    recommendedLayout: 'grid-3',
    recommendedGap: 'none',
    recommendedSpans: ['3x1', '1x1', '1x1', '1x1', 'auto', 'auto', 'auto', 'auto', 'auto'],
  },
  {
    id: '1x2',
    name: 'Вертикаль 1×2',
    hint: '2 вертикальных фрагмента',
    cols: 1,
    rows: 2,
    totalSlices: 2,
    recommendedLayout: 'grid-1',
    recommendedGap: 'none',
  },
  {
    id: '1x3',
    name: 'Вертикаль 1×3',
    hint: '3 вертикальных фрагмента',
    cols: 1,
    rows: 3,
    totalSlices: 3,
    recommendedLayout: 'grid-1',
    recommendedGap: 'none',
  },
  {
    id: '2x3',
    name: 'Сетка 2×3',
    hint: '6 частей 2×3',
    cols: 2,
    rows: 3,
    totalSlices: 6,
    recommendedLayout: 'grid-2',
    recommendedGap: 'none',
  },
] as const satisfies readonly PanoramaCutPreset[];
