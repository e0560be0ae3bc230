/*
 * Three constant tables of choices for a person's own background picture: the paint laid over it,
 * the blur radius, and the way it fills its area. Each table is written `as const`, so the id
 * unions are derived from the rows themselves, while `satisfies` checks every row's shape without
 * widening it. A new row therefore extends its union with no other edit here. Overlay and fit rows
 * carry ready CSS properties, blur rows only a number.
 */
import type { CSSProperties } from 'react';
import type { Preset } from './preset';

/**
 * Shared by the overlay and the fit tables, whose styles are meant for different elements and are
 * not interchangeable.
 */
export interface CustomBgStylePreset extends Preset {
  /**
   * Overlay rows set `background` alone, and its alpha decides how much of the picture survives:
   * 0.68 in "dark" lets 32% through. Fit rows set object properties, or background properties for
   * "repeat", which makes tiles 180px wide with the height following the picture's proportions.
   */
  style: CSSProperties;
}

export interface CustomBgBlurPreset extends Preset {
  /**
   * In pixels, as a number without a unit. Zero is a real choice, so a truthiness test would
   * confuse it with a missing value.
   */
  blurPx: number;
}

/**
 * Indexing the tuple with `number` yields the union of its rows, and `['id']` the union of their
 * literal ids.
 */
export type CustomBgDimId = (typeof CUSTOM_BG_DIM_PRESETS)[number]['id'];
/**
 * Shares "none" with the overlay ids, so the compiler does not notice when that value is passed
 * for the wrong setting.
 */
export type CustomBgBlurId = (typeof CUSTOM_BG_BLUR_PRESETS)[number]['id'];
export type CustomBgFitId = (typeof CUSTOM_BG_FIT_PRESETS)[number]['id'];

/** The layer that lies over the user's own background picture. */
export const CUSTOM_BG_DIM_PRESETS = [
  { id: 'none', name: 'Без затемнения', style: { background: 'transparent' } },
  { id: 'light', name: 'Лёгкое', style: { background: 'rgb(5 10 22 / 0.25)' } },
  { id: 'medium', name: 'Среднее', style: { background: 'rgb(5 10 22 / 0.48)' } },
  { id: 'dark', name: 'Глубокое', style: { background: 'rgb(4 8 18 / 0.68)' } },
  { id: 'night', name: 'Ночь', style: { background: 'rgb(3 6 14 / 0.84)' } },
  {
    id: 'vignette',
    name: 'Виньетка',
    style: { background: 'radial-gradient(circle at 50% 45%, rgb(5 10 22 / 0.16) 25%, rgb(4 8 18 / 0.78))' },
  },
  {
    id: 'cyber-fade',
    name: 'Кибер-оттенок',
    style: {
      background: 'linear-gradient(155deg, rgb(88 28 135 / 0.44), rgb(7 16 38 / 0.56) 55%, rgb(8 145 178 / 0.36))',
    },
  },
  {
    id: 'sunset-tint',
    name: 'Закатный фильтр',
    style: {
      background: 'linear-gradient(155deg, rgb(190 24 93 / 0.4), rgb(124 45 18 / 0.38) 50%, rgb(15 10 28 / 0.62))',
    },
  },
  {
    id: 'ice-tint',
    name: 'Ледяной фильтр',
    style: {
      background: 'linear-gradient(160deg, rgb(14 116 144 / 0.38), rgb(7 25 48 / 0.54) 60%, rgb(5 11 24 / 0.72))',
    },
  },
  {
    id: 'emerald-tint',
    name: 'Изумрудный фильтр',
    style: { background: 'linear-gradient(160deg, rgb(6 95 70 / 0.42), rgb(6 26 28 / 0.56) 60%, rgb(4 12 16 / 0.74))' },
  },
  {
    id: 'pastel-mist',
    name: 'Пастельная дымка',
    style: {
      background: 'linear-gradient(160deg, rgb(158 197 220 / 0.16), rgb(20 26 33 / 0.52) 60%, rgb(16 21 27 / 0.68))',
    },
  },
  {
    id: 'warm-linen',
    name: 'Тёплая вуаль',
    style: {
      background: 'linear-gradient(160deg, rgb(216 195 165 / 0.16), rgb(28 24 19 / 0.52) 60%, rgb(22 19 15 / 0.68))',
    },
  },
  {
    id: 'sage-veil',
    name: 'Шалфейная вуаль',
    style: {
      background: 'linear-gradient(160deg, rgb(163 201 168 / 0.16), rgb(20 26 22 / 0.52) 60%, rgb(16 21 18 / 0.68))',
    },
  },
  {
    id: 'rose-veil',
    name: 'Пудровая вуаль',
    style: {
      background: 'linear-gradient(160deg, rgb(223 168 182 / 0.16), rgb(28 21 24 / 0.52) 60%, rgb(22 16 19 / 0.68))',
    },
  },
] as const satisfies readonly CustomBgStylePreset[];

/** How strongly the picture is blurred. */
export const CUSTOM_BG_BLUR_PRESETS = [
  { id: 'none', name: 'Резко', blurPx: 0 },
  { id: 'soft', name: 'Мягко', blurPx: 3 },
  { id: 'glass', name: 'Стекло', blurPx: 8 },
  { id: 'bokeh', name: 'Боке', blurPx: 14 },
  { id: 'deep', name: 'Туман', blurPx: 22 },
] as const satisfies readonly CustomBgBlurPreset[];

/** Styles for an `img`, except "repeat": only a background can be tiled. */
export const CUSTOM_BG_FIT_PRESETS = [
  { id: 'cover', name: 'Заполнить', style: { objectFit: 'cover', objectPosition: 'center' } },
  { id: 'top', name: 'Фокус вверх', style: { objectFit: 'cover', objectPosition: 'top' } },
  { id: 'center', name: 'Центр', style: { objectFit: 'cover', objectPosition: 'center' } },
  { id: 'contain', name: 'Целиком', style: { objectFit: 'contain', objectPosition: 'center' } },
  { id: 'repeat', name: 'Плитка', style: { backgroundRepeat: 'repeat', backgroundSize: '180px auto' } },
] as const satisfies readonly CustomBgStylePreset[];
