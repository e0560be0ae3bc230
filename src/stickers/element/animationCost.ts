import { isObject, type JsonObject, objectsIn } from './animationJson';

/** The unit of cost is one JSON value that the player has to copy; the other costs are measured against it. */
export const MAX_ANIMATION_COST = 1_500_000;
/** A layer, mask, shape or gradient stop: objects in the player and nodes in the page. */
const ELEMENT_COST = 100;
/** A point of a path or a transform that is computed for every frame. */
const POINT_COST = 10;

/** Fills and strokes, plain and with a gradient. */
const STYLES: unknown[] = ['fl', 'st', 'gf', 'gs'];
/** How many points a modifier can make out of one: trim, pucker, round corners, offset. */
const POINT_GROWTH = new Map<unknown, number>([
  ['tm', 1],
  ['pb', 1],
  ['rd', 2],
  ['op', 8],
]);

/** Estimates the player's work once every composition, copy and point is expanded. A cycle costs infinitely much. */
export function animationCost(layers: JsonObject[], assets: JsonObject[]): number {
  // Of two compositions with one id the player takes the first.
  const compositions = new Map(assets.toReversed().flatMap(({ id, layers }) => (layers ? [[id, layers]] : [])));
  const compositionCost = memoizeAcyclic((id) => layersCost(objectsIn(compositions.get(id))));

  function layersCost(list: JsonObject[]): number {
    const contentCost = ({ ty, refId, shapes, masksProperties, ...rest }: JsonObject) =>
      jsonSize(rest) +
      sum(objectsIn(masksProperties), (mask) => ELEMENT_COST + jsonSize(mask) + pathPoints(mask.pt) * POINT_COST) +
      (ty === 0 ? compositionCost(refId) : expandShapes(shapes).cost);
    return sum(list, (layer) => ELEMENT_COST + contentCost(layer)) + parentingCost(list);
  }

  return layersCost(layers) + assets.length * ELEMENT_COST;
}

/** Each layer is moved by all its ancestors, and the player searches the whole list for each of them. */
function parentingCost(layers: JsonObject[]): number {
  const byIndex = new Map<unknown, JsonObject[]>();
  for (const layer of layers) {
    const namesakes = byIndex.get(Number(layer.ind)) ?? [];
    namesakes.push(layer);
    byIndex.set(Number(layer.ind), namesakes);
  }
  const chainFrom = memoizeAcyclic((index) => sum(byIndex.get(index) ?? [], (layer) => 1 + ancestorsOf(layer)));
  const ancestorsOf = ({ parent }: JsonObject): number => (parent === undefined ? 0 : chainFrom(Number(parent)));
  return sum(layers, ancestorsOf) * (POINT_COST + layers.length / 100);
}

/** A style, modifier or repeater acts on everything before it in its list, the insides of groups included. */
function expandShapes(shapes: unknown): { cost: number; points: number } {
  let cost = 0;
  let points = 0;
  for (const { it, ...shape } of objectsIn(shapes)) {
    const group = expandShapes(it);
    const ownPoints = pointsOf(shape);
    cost += ELEMENT_COST + jsonSize(shape) + group.cost + ownPoints * POINT_COST;
    points += group.points + ownPoints;

    const growth = shape.ty === 'zz' ? 1 + largestValue(shape.r) : POINT_GROWTH.get(shape.ty);
    if (growth !== undefined) {
      points *= growth;
      cost += points * POINT_COST;
    } else if (shape.ty === 'rp') {
      // The original is built too, and the offset is applied one step at a time.
      const copies = 1 + largestValue(shape.c);
      points *= copies;
      cost = cost * copies + largestValue(shape.o) * POINT_COST;
    } else if (STYLES.includes(shape.ty)) {
      const gradientStops = isObject(shape.g) ? Math.abs(Number(shape.g.p)) : 0;
      cost += points * POINT_COST + gradientStops * ELEMENT_COST;
    }
  }
  return { cost, points };
}

function pointsOf(shape: JsonObject): number {
  if (shape.ty === 'sh') return 1 + pathPoints(shape.ks);
  if (shape.ty === 'sr') return 1 + 2 * largestValue(shape.pt);
  return shape.ty === 'rc' || shape.ty === 'el' ? 8 : 0;
}

/** The most vertices that a path has in any of its keyframes. */
function pathPoints(path: unknown): number {
  if (typeof path !== 'object' || path === null) return 0;
  const own = isObject(path) && Array.isArray(path.v) ? path.v.length : 0;
  return Object.values(path).reduce<number>((most, part) => Math.max(most, pathPoints(part)), own);
}

/** An upper bound for the magnitude of a number that may be animated. */
function largestValue(property: unknown): number {
  if (!isObject(property)) return 0;
  const keyframes = objectsIn(property.k);
  if (keyframes.length === 0) return largestMagnitude([property.k]);

  const easings = objectsIn(keyframes.flatMap(({ i, o }) => [i, o]));
  // An easing curve whose control points leave its time span can yield any value at all.
  if (distanceFromUnitRange(easings.map(({ x }) => x)) > 0) return Infinity;
  const overshoot = distanceFromUnitRange(easings.map(({ y }) => y));
  const ends = largestMagnitude([...keyframes.flatMap(({ s, e }) => [s, e]), ...[property.k].flat().filter(isScalar)]);
  const tangents = largestMagnitude(keyframes.flatMap(({ ti, to }) => [ti, to]));
  return (ends + tangents) * (1 + 2 * overshoot);
}

const isScalar = (value: unknown) => !isObject(value);

/** Converted as the player does it, for which "20000" is as good as 20000. */
const numbersIn = (values: unknown[]) => values.flat().map((value) => Number(value ?? 0));

const largestMagnitude = (values: unknown[]) =>
  numbersIn(values).reduce((most, value) => Math.max(most, Math.abs(value)), 0);

const distanceFromUnitRange = (values: unknown[]) =>
  numbersIn(values).reduce((most, value) => Math.max(most, -value, value - 1), 0);

function jsonSize(value: unknown): number {
  if (typeof value === 'string') return 1 + value.length / 16;
  return typeof value === 'object' && value !== null ? 1 + sum(Object.values(value), jsonSize) : 1;
}

function sum<Item>(items: Item[], measure: (item: Item) => number): number {
  return items.reduce((total, item) => total + measure(item), 0);
}

/** Measures each key once. A key that is asked for while it is being measured lies on a cycle: infinity. */
function memoizeAcyclic(measure: (key: unknown) => number): (key: unknown) => number {
  const known = new Map<unknown, number>();
  return (key) => {
    if (!known.has(key)) {
      known.set(key, Infinity);
      known.set(key, measure(key));
    }
    return known.get(key) ?? Infinity;
  };
}
