/** Small avatars get stronger lines and weaker glows: one value for both, or the compact one first. */
export type Sized<Value = number> = Value | readonly [compact: Value, normal: Value];

export function sized(value: Sized, compact: boolean): number {
  return typeof value === 'number' ? value : value[compact ? 0 : 1];
}

/** Names of the motions in the style sheet. All of them only turn, move or fade, which costs no painting. */
export type Motion = 'qel-spin-slow' | 'qel-spin-reverse' | 'qel-frame-pulse' | 'qel-crown-float';

/** A soft light around a shape: blur radius in px and colour. */
export type Glow = readonly [radius: Sized, color: string];

export type Edge = readonly [width: Sized, color: string];

/** A disc behind the face; only its rim shows. */
export interface Underlay {
  fill?: string;
  dashes?: Edge;
  opacity?: number;
  /** Share of the avatar by which the disc is larger on every side. */
  beyond?: number;
  /** Px by which it is smaller on every side. */
  inset?: number;
  glow?: Glow;
  /** The light follows the visible parts of the fill instead of the whole disc. */
  glowFollowsFill?: boolean;
  motion?: Motion;
  /** Colour of the pulse. */
  color?: string;
}

/** One stroke or surface of an ornament. Colours may name a gradient of the ornament. */
export interface Shape {
  d: string;
  fill?: string;
  stroke?: string;
  width?: Sized;
  dash?: string;
  opacity?: number;
  transform?: string;
  /** Drawn a second time, mirrored about the middle of the canvas. */
  mirrored?: boolean;
  /** Too small to see on a small avatar. */
  fine?: boolean;
}

/** A linear gradient across the box of the shape it fills: from corner to corner, with its stops. */
export interface Gradient {
  from: readonly [x: number, y: number];
  to: readonly [x: number, y: number];
  stops: readonly (readonly [color: string, place: number])[];
}

/** A vector drawing whose canvas is stretched over the avatar and a little beyond. */
export interface Ornament {
  /** Width and height of the canvas; 120 by 120 when absent, with the avatar's centre in the middle. */
  canvas?: readonly [width: number, height: number];
  /** Share of the avatar by which the canvas reaches beyond it. */
  beyond?: Sized;
  beyondSides?: Sized;
  /** Sits above the head instead: width and top edge as shares of the avatar. */
  above?: { width: Sized; top: Sized };
  glow?: Glow;
  gradients?: Record<string, Gradient>;
  motion?: Motion;
  shapes: readonly Shape[];
}

export interface FrameDrawing {
  /** How the face is cut; round when absent. */
  cut?: 'diamond' | 'hexagon' | 'pixel';
  border?: Edge;
  /** Px between the ring's edge and the face, through which `fill` or an underlay shows as the ring. */
  spacing?: number;
  fill?: string;
  glow?: Glow;
  /** A band along the inner side of the ring's edge. */
  innerRing?: Edge;
  /** A dark gap between ring and picture. */
  gap?: boolean;
  underlays?: readonly Underlay[];
  /** From the lowest to the uppermost; all lie above the face. */
  ornaments?: readonly Ornament[];
}
