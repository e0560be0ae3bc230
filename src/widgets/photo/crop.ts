import { clamp } from '../../core/tools/clamp';
import {
  ASPECT_PRESETS,
  type AspectId,
  type CropRect,
  isSameCrop,
  type PhotoEditSnapshot,
  type Point,
  WHOLE_PICTURE,
} from './snapshot';

export interface Size {
  width: number;
  height: number;
}

/** In the order in which a press tries them. */
export const CORNERS = ['topLeft', 'topRight', 'bottomLeft', 'bottomRight'] as const;
export type Corner = (typeof CORNERS)[number];
/** What of the crop is held: a corner, or all of it. */
export type Grip = Corner | 'box';

/** How far beside a corner a press still takes it, and how small the kept part may get. */
const REACH = 0.08;
const MIN_SIDE = 0.12;

const isLeft = (corner: Corner) => corner.endsWith('Left');
const isTop = (corner: Corner) => corner.startsWith('top');

export function cornerPoint({ x, y, w, h }: CropRect, corner: Corner): Point {
  return { x: isLeft(corner) ? x : x + w, y: isTop(corner) ? y : y + h };
}

export function findGrip(crop: CropRect, press: Point): Grip | null {
  const corner = CORNERS.find((name) => {
    const { x, y } = cornerPoint(crop, name);
    return Math.hypot(press.x - x, press.y - y) <= REACH;
  });
  if (corner) return corner;
  const isInside = press.x >= crop.x && press.x <= crop.x + crop.w && press.y >= crop.y && press.y <= crop.y + crop.h;
  return isInside ? 'box' : null;
}

export function dragCrop(crop: CropRect, grip: Grip, from: Point, to: Point): CropRect {
  const right = crop.x + crop.w;
  const bottom = crop.y + crop.h;
  if (grip === 'box') {
    const x = clamp(crop.x + to.x - from.x, 0, 1 - crop.w);
    return { ...crop, x, y: clamp(crop.y + to.y - from.y, 0, 1 - crop.h) };
  }
  const [x, w] = isLeft(grip) ? moveStart(right, to.x) : moveEnd(crop.x, to.x);
  const [y, h] = isTop(grip) ? moveStart(bottom, to.y) : moveEnd(crop.y, to.y);
  return { x, y, w, h };
}

function moveStart(end: number, to: number): [start: number, length: number] {
  const start = clamp(to, 0, end - MIN_SIDE);
  return [start, end - start];
}

function moveEnd(start: number, to: number): [start: number, length: number] {
  return [start, clamp(to, start + MIN_SIDE, 1) - start];
}

/** The largest part of that shape, in the middle. */
function centredCrop(frame: Size, ratio: number | null): CropRect {
  if (!ratio) return WHOLE_PICTURE;
  const own = frame.width / Math.max(1, frame.height);
  const [w, h] = own > ratio ? [ratio / own, 1] : [1, own / ratio];
  return { x: (1 - w) / 2, y: (1 - h) / 2, w, h };
}

/** `frame` is the size of the turned picture. */
export function applyAspectPreset(snapshot: PhotoEditSnapshot, aspect: AspectId, frame: Size): PhotoEditSnapshot {
  const ratio = ASPECT_PRESETS.find(({ id }) => id === aspect)?.ratio ?? null;
  return { ...snapshot, crop: centredCrop(frame, ratio) };
}

/**
 * Which preset the crop stands for now. The last one pressed goes first, since a 4:3 photo
 * is as much "4:3" as it is whole; after a turn, an undo or a drag it may be another one or none.
 */
export function shownAspect(crop: CropRect, frame: Size, pressed: AspectId): AspectId {
  const fits = ({ ratio }: { ratio: number | null }) => isSameCrop(crop, centredCrop(frame, ratio));
  const last = ASPECT_PRESETS.find(({ id }) => id === pressed);
  return (last && fits(last) ? last : ASPECT_PRESETS.find(fits))?.id ?? 'free';
}

/** The kept part in whole pixels, at least one of them. */
export function cropPixels(crop: CropRect, { width, height }: Size) {
  const [left, keptWidth] = keptPixels(crop.x, crop.w, width);
  const [top, keptHeight] = keptPixels(crop.y, crop.h, height);
  return { left, top, width: keptWidth, height: keptHeight };
}

function keptPixels(start: number, length: number, all: number): [start: number, length: number] {
  const first = clamp(Math.round(start * all), 0, all - 1);
  return [first, clamp(Math.round(length * all), 1, all - first)];
}
