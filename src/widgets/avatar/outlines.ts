/** Outlines as path data, so that every part of an ornament is one kind of shape. */

type Point = readonly [x: number, y: number];

export function line(...points: Point[]): string {
  return `M${points.map(([x, y]) => `${x} ${y}`).join('L')}`;
}

export function polygon(...points: Point[]): string {
  return `${line(...points)}Z`;
}

export function ellipse(cx: number, cy: number, rx: number, ry: number): string {
  const half = `A${rx} ${ry} 0 0 1`;
  return `M${cx + rx} ${cy}${half} ${cx - rx} ${cy}${half} ${cx + rx} ${cy}Z`;
}

export function circle(cx: number, cy: number, radius: number): string {
  return ellipse(cx, cy, radius, radius);
}

/** A rounded square about the middle of the usual canvas. */
export function roundedSquare(side: number, radius: number): string {
  const start = 60 - side / 2;
  const run = side - 2 * radius;
  const corner = (x: number, y: number) => `a${radius} ${radius} 0 0 1 ${x} ${y}`;
  return (
    `M${start + radius} ${start}h${run}${corner(radius, radius)}v${run}${corner(-radius, radius)}` +
    `h${-run}${corner(-radius, -radius)}v${-run}${corner(radius, -radius)}Z`
  );
}
