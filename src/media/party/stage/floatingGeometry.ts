import { clamp } from '../../../core/tools/clamp';

export interface Point {
  x: number;
  y: number;
}

export interface PipSafeBounds {
  vw: number;
  vh: number;
  minLeft: number;
  minRight: number;
  minTop: number;
  minBottom: number;
}

const MIN_WIDTH = 156;
const MAX_WIDTH = 640;
const NARROW_VIEWPORT = 768;
const FALLBACK_VIEWPORT = 1024;
const MARGIN = 8;
const MIN_VIDEO_HEIGHT = 96;
const BAR_ALLOWANCE = 30;
const NEWEST_MESSAGE = 88;
const ASPECT = 16 / 9;

export function clampPipWidth(width: number, viewport: number): number {
  const room = (Number.isFinite(viewport) && viewport > 0 ? viewport : FALLBACK_VIEWPORT) - 2 * MARGIN;
  return Math.round(Math.max(MIN_WIDTH, Math.min(width, room, MAX_WIDTH)));
}

export function readInitialPipWidth(stored: string | null, viewport: number): number {
  const width = Number(stored);
  const byDefault = viewport < NARROW_VIEWPORT ? 220 : 304;
  return clampPipWidth(Number.isFinite(width) && width > 0 ? width : byDefault, viewport);
}

/** On a phone the window keeps clear of the status bar and the tab bar. */
export function getPipSafeBounds(vw: number, vh: number, safeAreaTop: number): PipSafeBounds {
  const isNarrow = vw < NARROW_VIEWPORT;
  const minTop = Math.max(safeAreaTop + MARGIN, isNarrow ? 36 : MARGIN);
  return { vw, vh, minLeft: MARGIN, minRight: MARGIN, minTop, minBottom: isNarrow ? 72 : 16 };
}

function pipSizeSteps(viewport: number): [number, number, number] {
  return viewport < NARROW_VIEWPORT ? [180, 260, clamp(viewport - 24, 260, 380)] : [240, 340, 480];
}

export function pipSizeLabel(width: number, viewport: number): 'S' | 'M' | 'L' {
  const [, medium, large] = pipSizeSteps(viewport);
  if (width < medium - 12) return 'S';
  return width < large - 12 ? 'M' : 'L';
}

export function nextPipWidth(width: number, viewport: number): number {
  const steps = pipSizeSteps(viewport);
  return clampPipWidth(steps.find((step) => step > width + 8) ?? steps[0], viewport);
}

/** The grip is the top left corner, so moving left or up grows the window. */
export function resizedPipWidth(startWidth: number, moved: Point, bounds: PipSafeBounds): number {
  const tallest = Math.max(MIN_VIDEO_HEIGHT, bounds.vh - bounds.minTop - bounds.minBottom - BAR_ALLOWANCE);
  const [across, upward] = [-moved.x, -moved.y * ASPECT];
  const change = Math.abs(across) >= Math.abs(upward) ? across : upward;
  return Math.min(clampPipWidth(startWidth + change, bounds.vw), Math.floor(tallest * ASPECT));
}

/** The nearest place of the top left corner at which the whole window is within the bounds. */
export function clampPipCorner(corner: Point, size: { width: number; height: number }, bounds: PipSafeBounds): Point {
  return {
    x: Math.max(bounds.minLeft, Math.min(corner.x, bounds.vw - size.width - bounds.minRight)),
    y: Math.max(bounds.minTop, Math.min(corner.y, bounds.vh - size.height - bounds.minBottom)),
  };
}

/** In a chat on a phone, the window starts below the header, or over it where the newest message would be covered. */
export function startInChat(headerBottom: number, height: number, { vh, minTop, minBottom }: PipSafeBounds): number {
  return Math.max(minTop, Math.min(headerBottom + MARGIN, vh - minBottom - NEWEST_MESSAGE - height));
}
