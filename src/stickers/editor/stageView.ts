import { clamp } from '../../core/tools/clamp';
import type { Point } from './bgEditor';

/** How the fitted picture is shown: moved by the pan, in screen pixels, then scaled around its centre. */
export interface View {
  zoom: number;
  pan: Point;
}

export const FITTED: View = { zoom: 1, pan: { x: 0, y: 0 } };

const MAX_ZOOM = 3.5;
const WHEEL_STEP = 0.2;
const BUTTON_STEP = 0.25;

const zoomBy = ({ zoom, pan }: View, step: number): View => ({
  zoom: clamp(Math.round((zoom + step) * 100) / 100, 1, MAX_ZOOM),
  pan,
});

/** A sideways scroll has no vertical delta, and leaves the zoom alone. */
export const zoomByWheel = (view: View, deltaY: number) => zoomBy(view, -Math.sign(deltaY) * WHEEL_STEP);

export const zoomIn = (view: View) => zoomBy(view, BUTTON_STEP);

export function zoomOut(view: View): View {
  const next = zoomBy(view, -BUTTON_STEP);
  return next.zoom === 1 ? FITTED : next;
}

/** The place in the picture under a point of the screen, null while it isn't laid out. Pixel centres are whole numbers. */
export function toPicturePoint(canvas: HTMLCanvasElement, { x, y }: Point): Point | null {
  const box = canvas.getBoundingClientRect();
  if (box.width === 0 || box.height === 0) return null;
  return {
    x: ((x - box.left) / box.width) * canvas.width - 0.5,
    y: ((y - box.top) / box.height) * canvas.height - 0.5,
  };
}
