/*
 * The badges that a gallery tile can carry, each an emoji with the CSS class of its pill. The
 * choice of no badge is a full row too, with a class of its own, so a lookup by id needs no
 * special case for it. Ids are written with hyphens and class keys in camel case, as in
 * "heart-purple" and `css.heartPurple`, so a class cannot be looked up by the id itself and each
 * row has to name it.
 */
import type { Preset } from './preset';
import css from './tileBadges.module.css';

/**
 * Find a row by its id, not by its emoji: some emoji, such as the red heart and the snowflake,
 * hold an invisible variation selector after the base character, and a text without it does not
 * compare equal.
 */
export interface GalleryTileBadgePreset extends Preset {
  /** Empty for the row that shows no badge. */
  emoji: string;
  /**
   * Every row, "none" included, must name a class that exists in the stylesheet, or the browser
   * test fails.
   */
  pillClass: string | undefined;
}

export type TileBadgeId = (typeof GALLERY_TILE_BADGE_PRESETS)[number]['id'];

/** The emoji in a tile's corner. */
export const GALLERY_TILE_BADGE_PRESETS = [
  { id: 'none', emoji: '', name: 'Без значка', pillClass: css.none },
  { id: 'fire', emoji: '🔥', name: 'Огонь', pillClass: css.fire },
  { id: 'sparkles', emoji: '✨', name: 'Искры', pillClass: css.sparkles },
  { id: 'heart-purple', emoji: '💜', name: 'Фиолетовое сердце', pillClass: css.heartPurple },
  { id: 'heart-red', emoji: '❤️', name: 'Любовь', pillClass: css.heartRed },
  { id: 'music', emoji: '🎧', name: 'Музыка', pillClass: css.music },
  { id: 'camera', emoji: '📸', name: 'Фото', pillClass: css.camera },
  { id: 'mountain', emoji: '🏔️', name: 'Пейзаж', pillClass: css.mountain },
  { id: 'bolt', emoji: '⚡', name: 'Энергия', pillClass: css.bolt },
  { id: 'moon', emoji: '🌙', name: 'Ночь', pillClass: css.moon },
  { id: 'game', emoji: '🎮', name: 'Гейминг', pillClass: css.game },
  { id: 'code', emoji: '💻', name: 'Код', pillClass: css.code },
  { id: 'rocket', emoji: '🚀', name: 'Космос', pillClass: css.rocket },
  { id: 'diamond', emoji: '💎', name: 'Кристалл', pillClass: css.diamond },
  { id: 'crown', emoji: '👑', name: 'Корона', pillClass: css.crown },
  { id: 'sakura', emoji: '🌸', name: 'Сакура', pillClass: css.sakura },
  { id: 'coffee', emoji: '☕', name: 'Кофе', pillClass: css.coffee },
  { id: 'cinema', emoji: '🎬', name: 'Кино', pillClass: css.cinema },
  { id: 'trophy', emoji: '🏆', name: 'Трофей', pillClass: css.trophy },
  { id: 'ice', emoji: '❄️', name: 'Лёд', pillClass: css.ice },
  { id: 'clover', emoji: '🍀', name: 'Удача', pillClass: css.clover },
  { id: 'note', emoji: '🎵', name: 'Трек', pillClass: css.note },
  { id: 'magic', emoji: '🪄', name: 'Магия', pillClass: css.magic },
  { id: 'star', emoji: '⭐', name: 'Звезда', pillClass: css.star },
  { id: 'cyber', emoji: '🤖', name: 'Кибер', pillClass: css.cyber },
  { id: 'leaf', emoji: '🌿', name: 'Шалфей', pillClass: css.leaf },
  { id: 'cloud', emoji: '☁️', name: 'Облако', pillClass: css.cloud },
  { id: 'shell', emoji: '🐚', name: 'Жемчуг', pillClass: css.shell },
  { id: 'tea', emoji: '🍵', name: 'Матча', pillClass: css.tea },
  { id: 'tulip', emoji: '🌷', name: 'Пыльная роза', pillClass: css.tulip },
] as const satisfies readonly GalleryTileBadgePreset[];
