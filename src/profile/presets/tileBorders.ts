/*
 * Looks for the edges of gallery tiles: a CSS class in each row, and inline styles for shadows,
 * glows and clipping where a row has them. Most glows and shadows are box shadows on the tile
 * itself, and `neonGlow` builds those that use one colour both outside and inside. The row
 * "cyber-cut" is split in two: the tile is clipped and a surrounding element casts the glow, so
 * each style has to reach its own element.
 */
import type { CSSProperties } from 'react';
import type { Preset } from './preset';
import css from './tileBorders.module.css';

/**
 * Optional fields exist only on the rows that set them, as the table keeps each row's literal
 * type. Code that reads one from an arbitrary row has to view it as this interface or narrow with
 * `in`.
 */
export interface GalleryTileBorderPreset extends Preset {
  /**
   * Undefined if the stylesheet lacks the class, which the browser test checks for.
   */
  className: string | undefined;
  /**
   * Absent from "rounded", "sharp" and "pill", whose look rests on the class alone. In "cyber-cut"
   * the polygon cuts 12px off the top left and bottom right corners.
   */
  style?: CSSProperties;
  /** For an element around the tile: a clip path would cut off the tile's own glow. */
  wrapperStyle?: CSSProperties;
  /** A photo print: the caption is written on the wide bottom margin. */
  isPolaroid?: boolean;
}

/**
 * Unique only within this table: "pastel-sage" and "pastel-rose" are also ids of status colours.
 */
export type TileBorderId = (typeof GALLERY_TILE_BORDER_PRESETS)[number]['id'];

/**
 * Takes the channels as text separated by spaces, since a slash and an alpha follow them; commas
 * there would make the colour invalid, and the browser would drop the whole shadow.
 */
function neonGlow(rgb: string, outerAlpha = 0.45, innerAlpha = 0.2): CSSProperties {
  // With the defaults, "79 195 247" gives an outer glow of `rgb(79 195 247 / 0.45)` blurred by
  // 14px and an inner one of `rgb(79 195 247 / 0.2)` blurred by 8px. The row "emerald" lowers the
  // alphas to 0.4 and 0.18.
  return { boxShadow: `0 0 14px rgb(${rgb} / ${outerAlpha}), inset 0 0 8px rgb(${rgb} / ${innerAlpha})` };
}

/** One look for all tiles of a gallery. */
export const GALLERY_TILE_BORDER_PRESETS = [
  { id: 'rounded', name: 'Скругление', className: css.rounded },
  { id: 'sharp', name: 'Без рамки / 0px', className: css.sharp },
  { id: 'pill', name: 'Капсула (24px)', className: css.pill },
  {
    id: 'glass',
    name: 'Матовое стекло',
    className: css.glass,
    style: { boxShadow: '0 8px 24px rgb(15 23 42 / 0.45), inset 0 1px 0 rgb(255 255 255 / 0.28)' },
  },
  { id: 'neon-cyan', name: 'Неон Cyan', className: css.neonCyan, style: neonGlow('79 195 247') },
  { id: 'neon-pink', name: 'Неон Pink', className: css.neonPink, style: neonGlow('244 114 182') },
  { id: 'neon-purple', name: 'Неон Purple', className: css.neonPurple, style: neonGlow('192 132 252') },
  {
    id: 'gold',
    name: 'Золото',
    className: css.gold,
    style: { boxShadow: '0 0 14px rgb(251 191 36 / 0.38), inset 0 1px 0 rgb(254 240 138 / 0.5)' },
  },
  { id: 'emerald', name: 'Изумруд', className: css.emerald, style: neonGlow('52 211 153', 0.4, 0.18) },
  { id: 'crimson', name: 'Рубин', className: css.crimson, style: neonGlow('244 63 94', 0.42, 0.18) },
  {
    id: 'polaroid',
    name: 'Полароид',
    className: css.polaroid,
    style: { boxShadow: '0 10px 24px rgb(0 0 0 / 0.45)' },
    isPolaroid: true,
  },
  {
    id: 'polaroid-dark',
    name: 'Тёмный полароид',
    className: css.polaroidDark,
    style: { boxShadow: '0 10px 24px rgb(0 0 0 / 0.55)' },
    isPolaroid: true,
  },
  {
    id: 'cyber-cut',
    name: 'Кибер-срез',
    className: css.cyberCut,
    style: { clipPath: 'polygon(12px 0, 100% 0, 100% calc(100% - 12px), calc(100% - 12px) 100%, 0 100%, 0 12px)' },
    wrapperStyle: { filter: 'drop-shadow(0 0 8px rgb(34 211 238 / 0.38))' },
  },
  {
    id: 'shadow-deep',
    name: 'Глубокая тень',
    className: css.shadowDeep,
    style: { boxShadow: '0 18px 36px rgb(0 0 0 / 0.6), 0 4px 10px rgb(0 0 0 / 0.45)' },
  },
  {
    id: 'pastel-sage',
    name: 'Пастельный шалфей',
    className: css.pastelSage,
    style: { boxShadow: '0 6px 18px rgb(163 201 168 / 0.16)' },
  },
  {
    id: 'pastel-rose',
    name: 'Пыльная роза',
    className: css.pastelRose,
    style: { boxShadow: '0 6px 18px rgb(223 168 182 / 0.16)' },
  },
  {
    id: 'pastel-lavender',
    name: 'Мягкая лаванда',
    className: css.pastelLavender,
    style: { boxShadow: '0 6px 18px rgb(196 181 220 / 0.16)' },
  },
  {
    id: 'pastel-sand',
    name: 'Тёплый лён',
    className: css.pastelSand,
    style: { boxShadow: '0 6px 18px rgb(216 195 165 / 0.14)' },
  },
  {
    id: 'matte-minimal',
    name: 'Матовый минимал',
    className: css.matteMinimal,
    style: { boxShadow: '0 4px 12px rgb(0 0 0 / 0.25)' },
  },
] as const satisfies readonly GalleryTileBorderPreset[];
