/**
 * Lists the avatar frames a person can pick and finds the right row for a stored id. The table is
 * the one source of the ids: `FramePreset` and `FrameId` are derived from it, and `FRAME_RINGS` is
 * checked against `FrameId`, so a new row here fails the type check until its rings are added
 * there. Lookups go through a map built once when the module loads, and fall back to the first
 * row.
 */
export type FrameTier = 'simple' | 'stylish' | 'complex';

/**
 * Only checks the form of the rows below. The exported types come from the table itself, so they
 * keep the exact ids instead of a plain `string`.
 */
interface FrameRow {
  /** Kept in the profile style of its owner: never rename one. */
  id: string;
  /** As the profile customiser offers it. */
  name: string;
  tier: FrameTier;
}

/**
 * The 'none' row must stay first, because `getFramePreset` falls back to index 0. `as const` keeps
 * each id as a literal type; without it `FrameId` would widen to `string`, and `FRAME_RINGS` would
 * no longer have to cover every frame.
 */
export const AVATAR_FRAMES = [
  { id: 'none', name: 'Без рамки', tier: 'simple' },
  { id: 'thin-cyan', name: 'Неон QEL', tier: 'simple' },
  { id: 'double-emerald', name: 'Изумруд 2x', tier: 'simple' },
  { id: 'soft-pink', name: 'Розовый ореол', tier: 'simple' },
  { id: 'clean-gold', name: 'Тонкое золото', tier: 'simple' },
  { id: 'thin-violet', name: 'Неон Фиолет', tier: 'simple' },
  { id: 'thin-crimson', name: 'Алый контур', tier: 'simple' },
  { id: 'double-arctic', name: 'Арктика 2x', tier: 'simple' },
  { id: 'minimal-pearl', name: 'Жемчуг', tier: 'simple' },
  { id: 'neon-lime', name: 'Лайм неон', tier: 'simple' },
  { id: 'pastel-sage', name: 'Пастель Шалфей', tier: 'simple' },
  { id: 'pastel-rose', name: 'Пыльная роза', tier: 'simple' },
  { id: 'pastel-lavender', name: 'Мягкая лаванда', tier: 'simple' },
  { id: 'pastel-sky', name: 'Пастель Небо', tier: 'simple' },
  { id: 'pastel-sand', name: 'Тёплый песок', tier: 'simple' },
  { id: 'muted-slate', name: 'Сдержанный сланец', tier: 'simple' },
  { id: 'prism-spin', name: 'Призма', tier: 'stylish' },
  { id: 'plasma-pulse', name: 'Кибер-импульс', tier: 'stylish' },
  { id: 'arctic-frost', name: 'Арктический лёд', tier: 'stylish' },
  { id: 'ember-glow', name: 'Угли пламени', tier: 'stylish' },
  { id: 'pixel-retro', name: 'Пиксель 8-bit', tier: 'stylish' },
  { id: 'sakura-petal', name: 'Лепестки сакуры', tier: 'stylish' },
  { id: 'obsidian-gold', name: 'Обсидиан и золото', tier: 'stylish' },
  { id: 'synthwave-ring', name: 'Синтвейв-кольцо', tier: 'stylish' },
  { id: 'toxic-pulse', name: 'Токсик-импульс', tier: 'stylish' },
  { id: 'holo-glass', name: 'Голо-стекло', tier: 'stylish' },
  { id: 'emerald-circuit', name: 'Изумрудная плата', tier: 'stylish' },
  { id: 'pastel-pearl-ring', name: 'Жемчужная пастель', tier: 'stylish' },
  { id: 'pastel-silk-duo', name: 'Пастельный шёлк', tier: 'stylish' },
  { id: 'cosmic-diamond', name: 'Космический ромб', tier: 'complex' },
  { id: 'cyber-hud', name: 'Кибер-HUD', tier: 'complex' },
  { id: 'hex-crystal', name: 'Кристалл щит', tier: 'complex' },
  { id: 'star-orbit', name: 'Орбита звёзд', tier: 'complex' },
  { id: 'royal-crown', name: 'Неоновая корона', tier: 'complex' },
  { id: 'dragon-flame', name: 'Вихрь плазмы', tier: 'complex' },
  { id: 'angel-wings', name: 'Крылья ангела', tier: 'complex' },
  { id: 'devil-horns', name: 'Рога демона', tier: 'complex' },
  { id: 'galactic-vortex', name: 'Галактический вихрь', tier: 'complex' },
  { id: 'mecha-visor', name: 'Меха-визор', tier: 'complex' },
  { id: 'blood-moon', name: 'Кровавая луна', tier: 'complex' },
  { id: 'golden-laurel', name: 'Золотой лавр', tier: 'complex' },
  { id: 'neon-cat-ears', name: 'Неон-кошка', tier: 'complex' },
] as const satisfies readonly FrameRow[];

export type FramePreset = (typeof AVATAR_FRAMES)[number];
export type FrameId = FramePreset['id'];

/**
 * Keyed by plain `string` so that an id from outside can be looked up without a cast. If two rows
 * shared an id, the later one would win.
 */
const byId = new Map<string, FramePreset>(AVATAR_FRAMES.map((frame) => [frame.id, frame]));

/** Ids come from other people's profiles: an unknown one draws no frame. */
export function getFramePreset(id: string | null | undefined): FramePreset {
  // An id without a row, say 'thin-blue', gets undefined from the map and so ends at 'none'.
  // Callers need no null check of their own.
  return byId.get(id ?? '') ?? AVATAR_FRAMES[0];
}
