/** Rows for red, green and blue; each holds their weights and what is added (0 to 1). */
type ColourMatrix = readonly (readonly [number, number, number, number])[];

const UNCHANGED: ColourMatrix = [
  [1, 0, 0, 0],
  [0, 1, 0, 0],
  [0, 0, 1, 0],
];
const GREY: ColourMatrix = [
  [0.213, 0.715, 0.072, 0],
  [0.213, 0.715, 0.072, 0],
  [0.213, 0.715, 0.072, 0],
];
const SEPIA: ColourMatrix = [
  [0.393, 0.769, 0.189, 0],
  [0.349, 0.686, 0.168, 0],
  [0.272, 0.534, 0.131, 0],
];
const MIDDLE: ColourMatrix = [
  [0, 0, 0, 0.5],
  [0, 0, 0, 0.5],
  [0, 0, 0, 0.5],
];
const BLACK: ColourMatrix = [
  [0, 0, 0, 0],
  [0, 0, 0, 0],
  [0, 0, 0, 0],
];
const HUE_SINE: ColourMatrix = [
  [-0.213, -0.715, 0.928, 0],
  [0.143, 0.14, -0.283, 0],
  [-0.787, 0.715, 0.072, 0],
];

const FILTERS: Record<string, (amount: number) => ColourMatrix> = {
  brightness: (part) => blend(BLACK, UNCHANGED, part),
  contrast: (part) => blend(MIDDLE, UNCHANGED, part),
  saturate: (part) => blend(GREY, UNCHANGED, part),
  grayscale: (part) => blend(UNCHANGED, GREY, part),
  sepia: (part) => blend(UNCHANGED, SEPIA, part),
  'hue-rotate': (degrees) => {
    const angle = (degrees * Math.PI) / 180;
    const turned = blend(GREY, UNCHANGED, Math.cos(angle));
    return combine(turned, HUE_SINE, (own, sine) => own + sine * Math.sin(angle));
  },
};

/**
 * Does to the pixels what `context.filter` does, for browsers whose canvas has no filters.
 * `filter` holds functions with per cent or degrees, such as "sepia(28%) hue-rotate(14deg)".
 */
export function filterColours(context: CanvasRenderingContext2D, filter: string): void {
  const steps = [...filter.matchAll(/([\w-]+)\(([\d.]+)(%|deg)\)/g)];
  if (steps.length === 0) return;
  const [red, green, blue] = steps.reduce((before, [, name = '', amount, unit]) => {
    const step = FILTERS[name]?.(Number(amount) / (unit === '%' ? 100 : 1));
    return step ? follow(before, step) : before;
  }, UNCHANGED);
  if (!red || !green || !blue) return;

  const image = context.getImageData(0, 0, context.canvas.width, context.canvas.height);
  const { data } = image;
  for (let at = 0; at < data.length; at += 4) {
    const [r = 0, g = 0, b = 0] = [data[at], data[at + 1], data[at + 2]];
    data[at] = r * red[0] + g * red[1] + b * red[2] + 255 * red[3];
    data[at + 1] = r * green[0] + g * green[1] + b * green[2] + 255 * green[3];
    data[at + 2] = r * blue[0] + g * blue[1] + b * blue[2] + 255 * blue[3];
  }
  context.putImageData(image, 0, 0);
}

function combine(a: ColourMatrix, b: ColourMatrix, join: (a: number, b: number) => number): ColourMatrix {
  return a.map((row, y) => row.map((value, x) => join(value, b[y]?.[x] ?? 0)) as unknown as ColourMatrix[number]);
}

/** `part` 0 gives the first, 1 the second; beyond 1 goes on in the same direction. */
function blend(from: ColourMatrix, to: ColourMatrix, part: number): ColourMatrix {
  return combine(from, to, (start, end) => start + (end - start) * part);
}

/** One matrix that does first the one and then the other. */
function follow(first: ColourMatrix, then: ColourMatrix): ColourMatrix {
  return then.map(([r, g, b, added]) => {
    const mixed = (column: number) =>
      r * (first[0]?.[column] ?? 0) + g * (first[1]?.[column] ?? 0) + b * (first[2]?.[column] ?? 0);
    return [mixed(0), mixed(1), mixed(2), mixed(3) + added] as const;
  });
}
