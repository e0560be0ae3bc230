/*
 * Tables for the status line's font and colour and for the avatar's place, and a short list of
 * emoji. A font row and a colour row are chosen independently and their styles meet on the same
 * text, so the two must not set the same property; a browser test compares their keys. Flat
 * colours come from `plainColor`, while gradient rows are written out and take their text style
 * from `gradientText` and their sample from `across`. The sample and the text get separate lists
 * of colours, so a change to one has to be considered for the other.
 */
import type { CSSProperties } from 'react';
import type { Preset } from './preset';

export interface StatusFont extends Preset {
  /**
   * Splits the choices into two groups; a value outside the pair fails to compile at the table's
   * `satisfies`.
   */
  category: 'simple' | 'fancy';
  /**
   * May set anything but what a colour row sets, such as `color`, `filter` or `backgroundImage`.
   * Font sizes and letter spacings are in em, so they scale with the text around them: 1.18em in a
   * 16px line comes to about 18.9px.
   */
  style: CSSProperties;
}

/**
 * The rows are of two kinds: a flat one sets only `color`, a gradient one makes the letters
 * transparent and shows a background through them.
 */
export interface StatusColor extends Preset {
  /**
   * Follows the kind of row: "simple" for each flat colour, "fancy" for each gradient.
   */
  category: 'simple' | 'fancy';
  /** The background of the sample dot. */
  swatch: string;
  /** Sets nothing that a font's style sets, so every colour combines with every font. */
  style: CSSProperties;
  /** The gradient runs along the text, and so ends with its first colour. */
  shimmer?: boolean;
}

/**
 * The literal ids survive because the table is `as const`, so a value other than left, center or
 * right does not compile.
 */
export type AvatarPositionId = (typeof AVATAR_POSITION_PRESETS)[number]['id'];

/**
 * At 90 degrees a gradient runs from left to right, so the first colour stands at the left edge.
 * Stops without positions are spread evenly: three colours sit at 0%, 50% and 100%. The result is
 * a CSS image, valid in `background` and `backgroundImage` but not in `color`.
 */
const across = (colors: string) => `linear-gradient(90deg, ${colors})`;

/**
 * Builds a flat row from one colour, which serves both the sample and the text: "#69f0ae" becomes
 * the swatch and the style's `color`. The declared return type widens the id to string, so an id
 * union taken from `STATUS_COLORS` would be plain string, unlike those of the tables written out
 * as literals.
 */
function plainColor(id: string, name: string, color: string): StatusColor {
  return { id, name, category: 'simple', swatch: color, style: { color } };
}

/** The glow is a filter: a text shadow would be painted over the gradient. */
function gradientText(colors: string, glow?: string): CSSProperties {
  // The parts depend on each other: the background is clipped to the shape of the letters, and the
  // transparent colour lets it show, where an opaque one would cover it. `backgroundImage` is set
  // rather than the `background` shorthand, which would reset the clip. The prefixed property
  // serves browsers that know only that name. Without a glow the spread adds nothing, so no
  // `filter` key appears; "0 0 8px rgb(192 132 252 / 0.35)" gives an unshifted drop shadow with a
  // blur radius of 8px around the painted letters.
  return {
    color: 'transparent',
    backgroundImage: across(colors),
    WebkitBackgroundClip: 'text',
    backgroundClip: 'text',
    ...(glow && { filter: `drop-shadow(${glow})` }),
  };
}

/** The first family of each row is a web font; whoever shows the text loads it. */
export const STATUS_FONTS = [
  {
    id: 'sans',
    name: 'Обычный',
    category: 'simple',
    style: { fontFamily: 'Inter, system-ui, sans-serif', fontWeight: 500 },
  },
  {
    id: 'mono',
    name: 'Код / Моно',
    category: 'simple',
    style: { fontFamily: '"JetBrains Mono", Consolas, monospace', fontWeight: 600, letterSpacing: '-0.01em' },
  },
  {
    id: 'rounded',
    name: 'Мягкий',
    category: 'simple',
    style: { fontFamily: 'Comfortaa, "Trebuchet MS", sans-serif', fontWeight: 600 },
  },
  {
    id: 'serif',
    name: 'Классика',
    category: 'simple',
    style: { fontFamily: '"Cormorant Garamond", Georgia, serif', fontWeight: 600, fontSize: '1.08em' },
  },
  {
    id: 'tech',
    name: 'Плотный',
    category: 'simple',
    style: { fontFamily: '"Russo One", "Arial Black", sans-serif', fontWeight: 400, letterSpacing: '0.02em' },
  },
  {
    id: 'minimal-light',
    name: 'Тонкий минимал',
    category: 'simple',
    style: { fontFamily: 'Inter, system-ui, sans-serif', fontWeight: 400, letterSpacing: '0.015em' },
  },
  {
    id: 'editorial-soft',
    name: 'Книжная мягкость',
    category: 'simple',
    style: {
      fontFamily: '"Cormorant Garamond", Georgia, serif',
      fontWeight: 500,
      fontSize: '1.12em',
      letterSpacing: '0.01em',
    },
  },
  {
    id: 'script',
    name: 'Каллиграфия',
    category: 'fancy',
    style: {
      fontFamily: '"Marck Script", "Segoe Script", cursive',
      fontWeight: 400,
      fontSize: '1.18em',
      lineHeight: 1.2,
    },
  },
  {
    id: 'hand',
    name: 'Рукописный',
    category: 'fancy',
    style: { fontFamily: 'Caveat, "Comic Sans MS", cursive', fontWeight: 700, fontSize: '1.22em', lineHeight: 1.15 },
  },
  {
    id: 'cyber',
    name: 'Кибер-руны',
    category: 'fancy',
    style: {
      fontFamily: '"Kelly Slab", "Segoe UI", sans-serif',
      fontWeight: 500,
      letterSpacing: '0.09em',
      textTransform: 'uppercase',
    },
  },
  {
    id: 'pixel',
    name: '8-Bit Пиксель',
    category: 'fancy',
    style: {
      fontFamily: '"Press Start 2P", monospace',
      fontWeight: 400,
      // Comes out as 0.72em: the font's face is declared at 75% of its size.
      fontSize: '0.96em',
      letterSpacing: '0.02em',
      lineHeight: 1.5,
    },
  },
  {
    id: 'neon-stroke',
    name: 'Неон-свечение',
    category: 'fancy',
    style: {
      fontFamily: '"Russo One", sans-serif',
      fontWeight: 400,
      letterSpacing: '0.05em',
      textShadow: '0 0 10px rgb(79 195 247 / 0.75), 0 0 22px rgb(168 85 247 / 0.55)',
    },
  },
  {
    id: 'editorial-italic',
    name: 'Глянец курсив',
    category: 'fancy',
    style: {
      fontFamily: '"Cormorant Garamond", Georgia, serif',
      fontWeight: 700,
      fontSize: '1.16em',
      letterSpacing: '0.02em',
      fontStyle: 'italic',
    },
  },
  {
    id: 'spaced-caps',
    name: 'Сдержанный капс',
    category: 'fancy',
    style: {
      fontFamily: 'Inter, sans-serif',
      fontWeight: 600,
      fontSize: '0.84em',
      letterSpacing: '0.14em',
      textTransform: 'uppercase',
    },
  },
] as const satisfies readonly StatusFont[];

/** Flat colours, then gradients clipped to the letters. */
export const STATUS_COLORS = [
  plainColor('white', 'Белый', '#f8fafc'),
  plainColor('cyan', 'Неон голубой', '#4fc3f7'),
  plainColor('mint', 'Мятный', '#69f0ae'),
  plainColor('pink', 'Розовый', '#ff80ab'),
  plainColor('lavender', 'Лавандовый', '#d8b4fe'),
  plainColor('amber', 'Янтарный', '#ffd54f'),
  plainColor('silver', 'Серебряный', '#cbd5e1'),
  plainColor('pastel-sage', 'Шалфей пастель', '#a3c9a8'),
  plainColor('pastel-rose', 'Пыльная роза', '#dfa8b6'),
  plainColor('pastel-sky', 'Небесная пастель', '#9ec5dc'),
  plainColor('pastel-peach', 'Персиковый шёлк', '#e6b8a2'),
  plainColor('pastel-oat', 'Тёплый лён', '#d8c3a5'),
  plainColor('muted-slate', 'Сдержанный сланец', '#9fb4c7'),
  {
    id: 'grad-cyber',
    name: 'Кибер-неон',
    category: 'fancy',
    swatch: across('#22d3ee, #c084fc, #f472b6'),
    style: gradientText('#22d3ee, #c084fc, #f472b6, #22d3ee', '0 0 8px rgb(192 132 252 / 0.35)'),
    shimmer: true,
  },
  {
    id: 'grad-aurora',
    name: 'Сияние',
    category: 'fancy',
    swatch: across('#34d399, #38bdf8, #818cf8'),
    style: gradientText('#34d399, #38bdf8, #818cf8, #34d399', '0 0 8px rgb(52 211 153 / 0.35)'),
    shimmer: true,
  },
  {
    id: 'grad-gold',
    name: 'Жидкое золото',
    category: 'fancy',
    swatch: across('#fef08a, #f59e0b, #fde047'),
    style: gradientText('#fef08a, #f59e0b, #fde047, #fef08a', '0 0 8px rgb(251 191 36 / 0.4)'),
    shimmer: true,
  },
  {
    id: 'grad-sunset',
    name: 'Закат',
    category: 'fancy',
    swatch: across('#fb7185, #f97316, #f472b6'),
    style: gradientText('#fb7185, #fb923c, #f472b6', '0 0 8px rgb(251 113 133 / 0.35)'),
  },
  {
    id: 'grad-ice',
    name: 'Лёд',
    category: 'fancy',
    swatch: across('#ffffff, #7dd3fc, #3b82f6'),
    style: gradientText('#ffffff, #7dd3fc, #60a5fa', '0 0 8px rgb(125 211 252 / 0.4)'),
  },
  {
    id: 'grad-flame',
    name: 'Пламя',
    category: 'fancy',
    swatch: across('#fde047, #f97316, #ef4444'),
    style: gradientText('#fde047, #fb923c, #f43f5e', '0 0 8px rgb(244 63 94 / 0.4)'),
  },
  {
    id: 'grad-prism',
    name: 'Радуга неон',
    category: 'fancy',
    swatch: across('#38bdf8, #818cf8, #ec4899, #f59e0b, #34d399'),
    style: gradientText('#38bdf8, #818cf8, #ec4899, #f59e0b, #34d399, #38bdf8', '0 0 10px rgb(236 72 153 / 0.35)'),
    shimmer: true,
  },
  {
    id: 'grad-pastel-mist',
    name: 'Пастельный туман',
    category: 'fancy',
    swatch: across('#9ec5dc, #c4b5dc, #a3c9a8'),
    style: gradientText('#9ec5dc, #c4b5dc, #a3c9a8'),
  },
  {
    id: 'grad-pastel-blush',
    name: 'Тёплый шёлк',
    category: 'fancy',
    swatch: across('#dfa8b6, #e6b8a2, #d8c3a5'),
    style: gradientText('#dfa8b6, #e6b8a2, #d8c3a5'),
  },
] as const satisfies readonly StatusColor[];

/** The avatar's place on the card. */
export const AVATAR_POSITION_PRESETS = [
  { id: 'left', name: 'Слева' },
  { id: 'center', name: 'По центру' },
  { id: 'right', name: 'Справа' },
] as const satisfies readonly Preset[];

/**
 * Plain strings, not preset rows, so there is no id to store. Their lengths differ in UTF-16 code
 * units: "⚡" counts 1 and "🎧" counts 2, which matters to code that inserts one into a text and
 * moves the caret.
 */
export const QUICK_EMOJIS = ['🎧', '🎮', '💻', '🔥', '🌙', '⚡', '☕', '🚀', '✨', '🎵'] as const;
