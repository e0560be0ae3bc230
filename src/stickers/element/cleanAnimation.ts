import { animationCost, MAX_BUILDING_COST, MAX_FRAME_COST } from './animationCost';
import { isObject, type JsonObject, objectsIn } from './animationJson';
import { embeddedPixels } from './embeddedPicture';

export const ANIMATION_TOO_LARGE = 'TGS animation is too large';
const ANIMATION_INVALID = 'Invalid TGS animation';

const MAX_JSON_DEPTH = 100;
/** Of all embedded pictures together: a few kilobytes of PNG can unpack to a gigabyte. */
const MAX_EMBEDDED_PIXELS = 8 * 1024 * 1024;

/** Dropped at any depth. */
const UNSAFE_FIELDS = new Set([
  // An id and a class in our page, for layers and for shapes.
  'ln',
  'cl',
  // Replaces a value, or a picture's address, after it has been checked.
  'sid',
  // Lets a tiny object pose as an endless list.
  'length',
  // The player's own bookkeeping, like every name that begins with "_".
  'completed',
]);

/** Composition, solid, picture, empty, shapes. Text needs fonts and sound needs files, and both are dropped. */
const DRAWN_LAYER_TYPES: unknown[] = [0, 1, 2, 3, 4];
const EMPTY_LAYER_TYPE = 3;

/**
 * The border for animated stickers: JSON in, JSON out that runs no code, calls no host, names nothing in our page
 * and is of bounded size when the player expands it. Throws for everything else.
 */
export function cleanAnimation(text: string): string {
  const parsed: unknown = JSON.parse(text);
  if (!isObject(parsed) || !Array.isArray(parsed.layers)) throw new Error(ANIMATION_INVALID);
  dropUnsafeFields(parsed);

  // Everything else stays behind: fonts, glyphs, segments, slots, markers.
  const { v, fr, ip, op, w, h } = parsed;
  const layers = cleanLayers(parsed.layers);
  const assets = objectsIn(parsed.assets).flatMap(cleanAsset);
  // Written so that a cost that is no number is refused too.
  const { building, frame } = animationCost(layers, assets);
  if (!(building <= MAX_BUILDING_COST && frame <= MAX_FRAME_COST)) throw new Error(ANIMATION_TOO_LARGE);
  const pixels = assets.reduce((sum, { p }) => sum + (typeof p === 'string' ? embeddedPixels(p) : 0), 0);
  if (pixels > MAX_EMBEDDED_PIXELS) throw new Error(ANIMATION_TOO_LARGE);
  return JSON.stringify({ v, fr, ip, op, w, h, layers, assets });
}

function dropUnsafeFields(animation: JsonObject): void {
  let values = 0;
  function visit(value: unknown, depth: number): void {
    if (++values > MAX_BUILDING_COST || depth > MAX_JSON_DEPTH) throw new Error(ANIMATION_TOO_LARGE);
    if (Array.isArray(value)) for (const item of value) visit(item, depth + 1);
    if (!isObject(value)) return;
    for (const name of Object.keys(value)) {
      if (isUnsafe(value, name)) delete value[name];
      else visit(value[name], depth + 1);
    }
  }
  visit(animation, 0);
}

function isUnsafe(owner: JsonObject, name: string): boolean {
  const isExpression = name === 'x' && typeof owner.x === 'string';
  // The player caches easing curves by this name for the whole page, so one keyframe could swap another's curve.
  const isEasingName = name === 'n' && 'o' in owner;
  // Their number depends on the length of the drawn line, which nothing bounds. The line is drawn solid instead.
  const isDashes = name === 'd' && (owner.ty === 'st' || owner.ty === 'gs');
  return UNSAFE_FIELDS.has(name) || name.startsWith('_') || isExpression || isEasingName || isDashes;
}

/** Built anew: the player would fetch an address that stands beside `layers`, or in front of the picture's data. */
function cleanAsset({ id, layers, w, h, p }: JsonObject): JsonObject[] {
  if (Array.isArray(layers)) return [{ id, layers: cleanLayers(layers) }];
  return typeof p === 'string' && p.startsWith('data:image/') ? [{ id, w, h, p, u: '', e: 1 }] : [];
}

function cleanLayers(layers: unknown): JsonObject[] {
  // A composition's layers come from its asset alone.
  return objectsIn(layers).map(({ layers: _inline, sc, masksProperties, ...layer }) => ({
    ...layer,
    // An empty layer still moves its children.
    ty: DRAWN_LAYER_TYPES.includes(layer.ty) ? layer.ty : EMPTY_LAYER_TYPE,
    // A solid's colour becomes a `fill`, which could also be an address.
    ...(typeof sc === 'string' && /^#[\da-f]{3,8}$/i.test(sc) && { sc }),
    // A mask that shrinks becomes a filter, which takes seconds to paint.
    ...(masksProperties !== undefined && {
      masksProperties: objectsIn(masksProperties).map((mask) => ({ ...mask, x: { a: 0, k: 0 } })),
    }),
  }));
}
