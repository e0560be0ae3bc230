/** Layers of a background. Places and sizes are in percent of the painted area. */

export const linear = (degrees: number, stops: string) => `linear-gradient(${degrees}deg, ${stops})`;

/** A circle whose stops are measured to the farthest corner. */
export const glow = (x: number, y: number, stops: string) => `radial-gradient(circle at ${x}% ${y}%, ${stops})`;

/** An ellipse with the given radii. */
export const oval = (x: number, y: number, radiusX: number, radiusY: number, stops: string) =>
  `radial-gradient(${radiusX}% ${radiusY}% at ${x}% ${y}%, ${stops})`;
