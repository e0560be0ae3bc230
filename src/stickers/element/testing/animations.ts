/**
 * Builds animation JSON for tests from small parts that nest: values go into shapes, shapes into
 * layers, and layers into an animation. The parts are plain objects, and `animation` turns the
 * whole into text.
 */
export const fixed = (value: unknown) => ({ a: 0, k: value });

const transform = { o: fixed(100), r: fixed(0), p: fixed([0, 0]), a: fixed([0, 0]), s: fixed([100, 100]) };

export const square = { ty: 'rc', d: 1, s: fixed([9, 9]), p: fixed([20, 20]), r: fixed(0) };
export const fill = { ty: 'fl', c: fixed([1, 0, 0, 1]), o: fixed(100) };
/**
 * The transform goes at the end of the group's own list, after the shapes.
 */
export const group = (...shapes: object[]) => ({ ty: 'gr', it: [...shapes, { ty: 'tr', ...transform }] });

export function repeater(copies: object, offset = 0) {
  const tr = { ...transform, p: fixed([10, 0]), so: fixed(100), eo: fixed(100) };
  return { ty: 'rp', c: copies, o: fixed(offset), m: 1, tr };
}

/**
 * The given fields come last, so they replace defaults; a `ks` among them replaces the whole
 * transform, not single values.
 */
export const layer = (fields: object) => ({ ip: 0, op: 60, st: 0, ks: transform, ...fields });
export const shapeLayer = (...shapes: object[]) => layer({ ty: 4, shapes });
export const compositionLayer = (refId: string) => layer({ ty: 0, refId, w: 100, h: 100 });

export const animation = (layers: object[], fields: object = {}) =>
  JSON.stringify({ v: '5.5.2', fr: 60, ip: 0, op: 60, w: 100, h: 100, layers, ...fields });

/** A square that crosses the picture once a second. */
export function movingSquare(): string {
  // Equal x and y make the motion even.
  const easing = { x: [0.5], y: [0.5] };
  const k = [
    { t: 0, s: [0, 0], i: easing, o: easing },
    { t: 60, s: [60, 60] },
  ];
  // Spreading `transform` first keeps its other values. The layer moves by 60, which with a square
  // 40 wide adds up to the picture's 100.
  return animation([{ ...shapeLayer({ ...square, s: fixed([40, 40]) }, fill), ks: { ...transform, p: { a: 1, k } } }]);
}
