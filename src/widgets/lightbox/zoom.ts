import { clamp } from '../../core/tools/clamp';

export const MIN_ZOOM = 1;
export const MAX_ZOOM = 4;
export const ZOOM_STEP = 0.5;

export interface Offset {
  x: number;
  y: number;
}

/** How the picture lies in the window. */
export interface ZoomView {
  zoom: number;
  pan: Offset;
}

export const WHOLE_PICTURE: ZoomView = { zoom: MIN_ZOOM, pan: { x: 0, y: 0 } };

export const isZoomed = ({ zoom }: ZoomView) => zoom > MIN_ZOOM;

export function zoomTo(view: ZoomView, wanted: number): ZoomView {
  const zoom = clamp(Math.round(wanted * 10) / 10, MIN_ZOOM, MAX_ZOOM);
  return zoom === MIN_ZOOM ? WHOLE_PICTURE : { ...view, zoom };
}

export const zoomIn = (view: ZoomView) => zoomTo(view, view.zoom + ZOOM_STEP);
export const zoomOut = (view: ZoomView) => zoomTo(view, view.zoom - ZOOM_STEP);

/** A wheel that turns: when it was last heard of, and how far it came since the last step. */
export interface WheelTurn {
  time: number;
  distance: number;
}

const NOTCH = 50;
const PAUSE_MS = 200;

/**
 * A notch of a wheel is a step at once. A trackpad reports one movement in dozens of small pieces:
 * after the first, only enough of them together make another step.
 */
export function turnWheel(turn: WheelTurn, delta: number, time: number): WheelTurn & { isStep: boolean } {
  const goesOn = time - turn.time < PAUSE_MS && delta * turn.distance >= 0;
  const distance = goesOn ? turn.distance + delta : Math.sign(delta) * NOTCH;
  const isStep = Math.abs(distance) >= NOTCH;
  return { time, distance: isStep ? 0 : distance, isStep };
}

/** How far the picture follows a finger that swipes to another one. */
export function swipeOffset({ x, y }: Offset): number {
  return Math.abs(x) > 8 && Math.abs(x) > Math.abs(y) ? x * 0.45 : 0;
}

/** Where a finished swipe leads: to the next picture (1), to the one before (-1), or nowhere. */
export function swipeStep({ x, y }: Offset): -1 | 0 | 1 {
  if (Math.abs(x) <= 48 || Math.abs(x) <= 1.2 * Math.abs(y)) return 0;
  return x < 0 ? 1 : -1;
}
