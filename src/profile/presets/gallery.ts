/*
 * Limits of a profile gallery and the tables for its layout, its place on the card, its gaps and
 * the size of single tiles. The id unions come from the rows, so other modules, such as the
 * panorama cuts, can name a layout, gap or span and have the compiler check it. Only the gap rows
 * carry a CSS class; the layout, placement and span rows give an id and texts, so whoever draws
 * the gallery has to map those ids to styles.
 */
import css from './gallery.module.css';
import type { HintedPreset, Preset } from './preset';

/**
 * Also caps the number of blocks and the rows of one block in `normalizeGalleryBlocks`. Three
 * posters of 3×3 fill it exactly: 3 × 9 = 27.
 */
export const PROFILE_GALLERY_MAX = 27;

/** In UTF-16 code units. */
export const PROFILE_TILE_CAPTION_MAX = 60;

/** An editable gallery shows at least this many cells, filled or empty. */
export const PROFILE_GALLERY_MIN_TILES = 6;

export interface GalleryGapPreset extends HintedPreset {
  /**
   * Looked up in a CSS module, and the type admits undefined: a misspelt class can still compile,
   * and the browser test is what catches it.
   */
  className: string | undefined;
}

export interface GalleryTileSpanPreset extends Preset {
  /**
   * The size without its word: "2×1" where `name` is "2×1 Широкий".
   */
  shortLabel: string;
}

export type GalleryLayoutId = (typeof GALLERY_LAYOUT_PRESETS)[number]['id'];
export type GalleryPlacementId = (typeof GALLERY_PLACEMENT_PRESETS)[number]['id'];
export type GalleryGapId = (typeof GALLERY_GAP_PRESETS)[number]['id'];
/**
 * Columns come first, so "1x2" is one column wide and two rows high. Some texts equal a
 * `PanoramaCutId`: "3x1" here is one tile across three columns, there a picture cut into three
 * tiles.
 */
export type TileSpanId = (typeof GALLERY_TILE_SPAN_PRESETS)[number]['id'];

/** How the tiles are arranged. */
export const GALLERY_LAYOUT_PRESETS = [
  { id: 'grid-3', name: '3 в ряд', hint: 'Классическая сетка' },
  { id: 'grid-2', name: '2 в ряд', hint: 'Крупные плитки' },
  { id: 'featured', name: 'Акцент 1+', hint: '1 большое + малые' },
  { id: 'bento', name: 'Мозаика', hint: 'Широкие + обычные' },
  { id: 'strip', name: 'Лента', hint: 'Горизонтальный ряд' },
  { id: 'grid-1', name: '1 столбец', hint: '1 колонка в ряд' },
  { id: 'featured-bottom', name: 'Низ 1+ акцент', hint: 'Малые сверху, финал крупный' },
  { id: 'bento-right', name: 'Мозаика справа', hint: 'Правый акцент и сетка' },
  { id: 'panorama-stack', name: 'Панорама-лента', hint: 'Широкие кадры 16:9' },
  { id: 'masonry-tall', name: 'Каскад (3:4)', hint: 'Портретные карточки' },
  { id: 'showcase-center', name: 'Фокус-витрина', hint: 'Главный центр 3×2' },
  { id: 'checker-split', name: 'Шахматная', hint: 'Чередование широких и малых' },
  { id: 'triptych', name: 'Триптих 1:2', hint: 'Высокий кадр и парные' },
  { id: 'polaroid-wall', name: 'Стена фото', hint: 'Творческий коллаж' },
] as const satisfies readonly HintedPreset[];

/** Where the gallery stands on the card. */
export const GALLERY_PLACEMENT_PRESETS = [
  { id: 'top', name: 'Сверху', hint: 'До статуса' },
  { id: 'middle', name: 'По центру', hint: 'Между статусом и кнопками' },
  { id: 'bottom', name: 'Снизу', hint: 'Под кнопками' },
] as const satisfies readonly HintedPreset[];

/** The space between tiles and between blocks. */
export const GALLERY_GAP_PRESETS = [
  { id: 'none', name: 'Без зазоров', hint: 'Слитная панорама', className: css.gapNone },
  { id: 'tight', name: 'Плотно', hint: 'Тонкая граница', className: css.gapTight },
  { id: 'normal', name: 'Обычно', hint: 'Стандартный ритм', className: css.gapNormal },
  { id: 'wide', name: 'Свободно', hint: 'Больше воздуха', className: css.gapWide },
  { id: 'airy', name: 'Воздушно', hint: 'Галерейный простор', className: css.gapAiry },
] as const satisfies readonly GalleryGapPreset[];

/** The size of one tile: columns by rows. */
export const GALLERY_TILE_SPAN_PRESETS = [
  { id: 'auto', name: 'Авто', shortLabel: 'Авто' },
  { id: '1x1', name: '1×1 Обычный', shortLabel: '1×1' },
  { id: '2x1', name: '2×1 Широкий', shortLabel: '2×1' },
  { id: '3x1', name: '3×1 Панорама', shortLabel: '3×1' },
  { id: '1x2', name: '1×2 Высокий', shortLabel: '1×2' },
  { id: '2x2', name: '2×2 Большой', shortLabel: '2×2' },
] as const satisfies readonly GalleryTileSpanPreset[];
