import { isObject, type JsonObject, objectsIn } from './animationJson';

/** The work that an animation asks of the page: once when it is built, and again for every frame. */
export interface AnimationCost {
  /** In units of one JSON value that the player has to copy. */
  building: number;
  /** In units of one element that is painted again because something else in the picture moves. */
  frame: number;
}

/** A large part of a second on a good computer. */
export const MAX_BUILDING_COST = 1_500_000;
/** Some 30 ms there, where an ordinary figure takes 3. */
export const MAX_FRAME_COST = 12_000;

/** A layer, mask, shape or gradient stop: objects in the player and nodes in the page. */
const ELEMENT_COST = 100;
/** A point of a path or a transform, computed while building. */
const POINT_COST = 10;
/** To place a layer, the player walks through those before it: their number counts squared. */
const LAYER_PAIR_COST = 1 / 8;

/** What a frame costs beyond the painting of still elements. */
const FRAME_COSTS = { moving: 6, point: 1, fadedComposition: 40, mask: 40, matte: 20, invertedMatte: 400 };
const INVERTED_MATTES: unknown[] = [2, 4];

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
export function animationCost(layers: JsonObject[], assets: JsonObject[]): AnimationCost {
  // Of two compositions with one id the player takes the first.
  const compositions = new Map(assets.toReversed().flatMap(({ id, layers }) => (layers ? [[id, layers]] : [])));
  const compositionCost = memoizeAcyclic((id: unknown) => layersCost(objectsIn(compositions.get(id))), ENDLESS);

  function layersCost(list: JsonObject[]): AnimationCost {
    const costs = list.map(layerCost);
    const building = sum(costs, (cost) => cost.building) + parentingCost(list) + list.length ** 2 * LAYER_PAIR_COST;
    return { building, frame: paintingCost(list, costs) };
  }

  function layerCost({ ty, refId, shapes, masksProperties, ...rest }: JsonObject): AnimationCost {
    const masks = objectsIn(masksProperties);
    const content = ty === 0 ? compositionCost(refId) : expandShapes(shapes);
    const isPlaced = moves(rest.ks) || rest.parent !== undefined;
    const isFaded = ty === 0 && isObject(rest.ks) && isObject(rest.ks.o) && rest.ks.o.k !== 100;
    return {
      building:
        ELEMENT_COST +
        jsonSize(rest) +
        sum(masks, (mask) => ELEMENT_COST + jsonSize(mask) + pathPoints(mask.pt) * POINT_COST) +
        content.building,
      frame:
        (isPlaced ? FRAME_COSTS.moving : 1) +
        (isFaded ? FRAME_COSTS.fadedComposition : 0) +
        sum(masks, ({ pt }) => FRAME_COSTS.mask + (moves(pt) ? pathPoints(pt) * FRAME_COSTS.point : 0)) +
        content.frame,
    };
  }

  const { building, frame } = layersCost(layers);
  return { building: building + assets.length * ELEMENT_COST, frame };
}

const ENDLESS: AnimationCost = { building: Infinity, frame: Infinity };

/** A matte is painted again for every layer that it cuts out, with the mattes that cut out itself. */
function paintingCost(layers: JsonObject[], costs: AnimationCost[]): number {
  const positions = new Map(layers.map(({ ind }, position) => [ind, position] as const).toReversed());
  const paint = memoizeAcyclic((position: number): number => {
    const { tt, tp } = layers[position] ?? {};
    const own = costs[position]?.frame ?? 0;
    if (!tt) return own;
    const matte = paint(tp === undefined ? position - 1 : (positions.get(tp) ?? -1));
    return own + matte + (INVERTED_MATTES.includes(tt) ? FRAME_COSTS.invertedMatte : FRAME_COSTS.matte);
  }, Infinity);
  return sum([...layers.keys()], paint);
}

/** Each layer is moved by all its ancestors, and the player searches the whole list for each of them. */
function parentingCost(layers: JsonObject[]): number {
  const byIndex = new Map<unknown, JsonObject[]>();
  for (const layer of layers) {
    const namesakes = byIndex.get(Number(layer.ind)) ?? [];
    namesakes.push(layer);
    byIndex.set(Number(layer.ind), namesakes);
  }
  const chainFrom = memoizeAcyclic(
    (index: number): number => sum(byIndex.get(index) ?? [], (layer) => 1 + ancestorsOf(layer)),
    Infinity,
  );
  const ancestorsOf = ({ parent }: JsonObject): number => (parent === undefined ? 0 : chainFrom(Number(parent)));
  return sum(layers, ancestorsOf) * (POINT_COST + layers.length / 100);
}

interface ExpandedShapes extends AnimationCost {
  /** What later styles and modifiers of the list act on. */
  points: number;
  /** Those among them that lie elsewhere in every frame, so that a style draws them anew. */
  movingPoints: number;
  /** What styles have drawn so far: a moving modifier makes them draw it anew, although it comes later. */
  drawnPoints: number;
}

/** A style, modifier or repeater acts on everything before it in its list, the insides of groups included. */
function expandShapes(shapes: unknown): ExpandedShapes {
  const all: ExpandedShapes = { building: 0, frame: 0, points: 0, movingPoints: 0, drawnPoints: 0 };
  for (const { it, ...shape } of objectsIn(shapes)) {
    const group = expandShapes(it);
    const ownPoints = pointsOf(shape);
    const isMoving = moves(shape);
    const movesGroup = objectsIn(it).some((part) => part.ty === 'tr' && moves(part));
    all.building += ELEMENT_COST + jsonSize(shape) + group.building + ownPoints * POINT_COST;
    all.frame += group.frame + (movesGroup ? FRAME_COSTS.moving : 0);
    all.points += group.points + ownPoints;
    all.movingPoints += (movesGroup ? group.points : group.movingPoints) + (isMoving ? ownPoints : 0);
    all.drawnPoints += group.drawnPoints;

    const growth = shape.ty === 'zz' ? 1 + largestValue(shape.r) : POINT_GROWTH.get(shape.ty);
    if (growth !== undefined) {
      all.points *= growth;
      all.movingPoints = isMoving ? all.points : all.movingPoints * growth;
      all.drawnPoints *= growth;
      all.building += all.points * POINT_COST;
      all.frame = all.frame * growth + (isMoving ? all.drawnPoints * FRAME_COSTS.point : 0);
    } else if (shape.ty === 'rp') {
      // The original is built too, and the offset is applied one step at a time.
      const copies = 1 + largestValue(shape.c);
      const offset = largestValue(shape.o);
      all.points *= copies;
      all.movingPoints = isMoving ? all.points : all.movingPoints * copies;
      all.drawnPoints *= copies;
      all.building = all.building * copies + offset * POINT_COST;
      all.frame = (all.frame + (isMoving ? FRAME_COSTS.moving : 0)) * copies + (isMoving ? offset : 0);
    } else if (STYLES.includes(shape.ty)) {
      const gradientStops = isObject(shape.g) ? Math.abs(Number(shape.g.p)) : 0;
      all.drawnPoints += all.points;
      all.building += all.points * POINT_COST + gradientStops * ELEMENT_COST;
      all.frame += 1 + all.movingPoints * FRAME_COSTS.point + (isMoving ? FRAME_COSTS.moving + gradientStops : 0);
    }
  }
  return all;
}

/** Whether anything in it has keyframes. The player looks at the first entry of the list alone. */
function moves(value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return false;
  return (isObject(value) && objectsIn(value.k).length > 0) || Object.values(value).some(moves);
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

/** Measures each key once. A key that is asked for while it is being measured lies on a cycle. */
function memoizeAcyclic<Key, Result>(measure: (key: Key) => Result, onCycle: Result): (key: Key) => Result {
  const known = new Map<Key, Result>();
  return (key) => {
    if (!known.has(key)) {
      known.set(key, onCycle);
      known.set(key, measure(key));
    }
    return known.get(key) ?? onCycle;
  };
}
