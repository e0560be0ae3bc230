import { clamp } from '../../core/tools/clamp';
import type { Size } from '../../widgets/photo/crop';
import type { Point } from '../../widgets/photo/snapshot';
import type { CropAspect } from './readFileForCrop';

/** The point is the offset of the picture's centre from the viewport's centre, in px of the viewport. */
export interface Framing extends Point {
  zoom: number;
}

export const MIN_ZOOM = 1;
export const MAX_ZOOM = 3;
export const CENTRED: Framing = { zoom: MIN_ZOOM, x: 0, y: 0 };

export function getViewport(aspect: CropAspect, windowWidth: number): Size {
  const isBanner = aspect === '16:9';
  const width = clamp(windowWidth - 64, 220, isBanner ? 320 : 240);
  return { width, height: isBanner ? Math.round((width * 9) / 16) : width };
}

/** The size at which the picture just covers the viewport: its size at zoom 1. */
export function getCoverSize(picture: Size, viewport: Size): Size {
  const scale = Math.max(viewport.width / picture.width, viewport.height / picture.height);
  return { width: picture.width * scale, height: picture.height * scale };
}

/** The nearest framing in which the picture covers the whole viewport. */
export function clampFraming(wanted: Framing, cover: Size, viewport: Size): Framing {
  const zoom = Math.round(clamp(wanted.zoom, MIN_ZOOM, MAX_ZOOM) * 100) / 100;
  const maxX = Math.max(0, (cover.width * zoom - viewport.width) / 2);
  const maxY = Math.max(0, (cover.height * zoom - viewport.height) / 2);
  return { zoom, x: clamp(wanted.x, -maxX, maxX), y: clamp(wanted.y, -maxY, maxY) };
}

/** One pointer drags and two pinch. `from` and `to` list the same pointers, at the start of the gesture and now. */
export function followGesture(start: Framing, from: readonly Point[], to: readonly Point[]): Framing {
  const [[from1, from2], [to1, to2]] = [from, to];
  if (!from1 || !to1) return start;
  if (!from2 || !to2) return { ...start, x: start.x + to1.x - from1.x, y: start.y + to1.y - from1.y };
  const distance = (a: Point, b: Point) => Math.max(1, Math.hypot(a.x - b.x, a.y - b.y));
  return { ...start, zoom: (start.zoom * distance(to1, to2)) / distance(from1, from2) };
}
