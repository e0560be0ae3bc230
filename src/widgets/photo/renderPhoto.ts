import { filterColours } from './colourFilter';
import type { Size } from './crop';
import { EXPORT_SIDE, fitSide, mosaicCells, strokeWidth, turnedSize } from './measures';
import { buildCssFilter, type PhotoEditSnapshot, type Stroke } from './snapshot';

export type Picture = HTMLCanvasElement;

/** Draws the turned, mirrored, filtered picture with its strokes, not cropped. */
export function renderBaseToCanvas(picture: Picture, snapshot: PhotoEditSnapshot, canvas: Picture, side: number): Size {
  return createPhotoPainter(picture, canvas, side)(snapshot);
}

/**
 * Draws one snapshot after the other on the same canvas. Filtering a picture takes longer than a frame may,
 * so everything up to the last stroke is kept, and while a finger draws only its own stroke is drawn again.
 */
export function createPhotoPainter(picture: Picture, canvas: Picture, side: number) {
  const ground = document.createElement('canvas');
  const mosaic = document.createElement('canvas');
  let groundLook = '';
  let groundStrokes: readonly Stroke[] = [];

  return (snapshot: PhotoEditSnapshot): Size => {
    const frame = turnedSize(picture, snapshot.rotation);
    const size = fitSide(frame, side);
    const sent = fitSide(frame, EXPORT_SIDE);
    const drawStroke = (context: CanvasRenderingContext2D, stroke: Stroke) =>
      paintStroke(context, stroke, strokeWidth(stroke, size, sent), mosaic);

    const finished = snapshot.strokes.slice(0, -1);
    const look = [snapshot.rotation, snapshot.flipH, snapshot.flipV, buildCssFilter(snapshot)].join();
    if (look !== groundLook || !groundStrokes.every((stroke, index) => stroke === finished[index])) {
      paintPicture(picture, snapshot, resize(ground, size));
      shrinkSmoothly(ground, mosaic, mosaicCells(sent));
      groundLook = look;
      groundStrokes = [];
    }
    for (const stroke of finished.slice(groundStrokes.length)) drawStroke(contextOf(ground), stroke);
    groundStrokes = finished;

    const context = resize(canvas, size);
    context.drawImage(ground, 0, 0);
    const last = snapshot.strokes.at(-1);
    if (last) drawStroke(context, last);
    return size;
  };
}

export function contextOf(canvas: Picture): CanvasRenderingContext2D {
  const context = canvas.getContext('2d');
  if (!context) throw new Error('No memory for another canvas');
  return context;
}

/** Empty, and of that size. */
function resize(canvas: Picture, { width, height }: Size): CanvasRenderingContext2D {
  const context = contextOf(canvas);
  if (canvas.width === width && canvas.height === height) {
    context.clearRect(0, 0, width, height);
  } else {
    canvas.width = width;
    canvas.height = height;
  }
  return context;
}

export function shrinkSmoothly(from: ImageBitmap | Picture, to: Picture, size: Size): void {
  const context = resize(to, size);
  // To half its size and no further, the quick way looks the same.
  context.imageSmoothingQuality = from.width > 2 * size.width ? 'high' : 'low';
  context.drawImage(from, 0, 0, size.width, size.height);
}

function paintPicture(picture: Picture, snapshot: PhotoEditSnapshot, context: CanvasRenderingContext2D): void {
  const { width, height } = context.canvas;
  const own = turnedSize({ width, height }, snapshot.rotation);
  const filter = buildCssFilter(snapshot);
  context.save();
  const hasFilters = 'filter' in context;
  if (hasFilters) context.filter = filter;
  context.imageSmoothingQuality = 'high';
  context.translate(width / 2, height / 2);
  context.rotate((snapshot.rotation * Math.PI) / 180);
  context.scale(snapshot.flipH ? -1 : 1, snapshot.flipV ? -1 : 1);
  context.drawImage(picture, -own.width / 2, -own.height / 2, own.width, own.height);
  context.restore();
  if (!hasFilters) filterColours(context, filter);
}

function paintStroke(context: CanvasRenderingContext2D, stroke: Stroke, lineWidth: number, mosaic: Picture): void {
  const { width, height } = context.canvas;
  const [first, ...others] = stroke.points;
  if (!first) return;

  context.save();
  // Each cell of the mosaic blown up with hard edges.
  context.imageSmoothingEnabled = false;
  const cells = context.createPattern(mosaic, 'repeat');
  cells?.setTransform(new DOMMatrix().scale(width / mosaic.width, height / mosaic.height));
  const paint = stroke.tool === 'mosaic' && cells ? cells : stroke.color;
  context.fillStyle = paint;
  context.strokeStyle = paint;
  context.lineWidth = lineWidth;
  context.lineCap = 'round';
  context.lineJoin = 'round';

  context.beginPath();
  if (others.length === 0) {
    context.arc(first.x * width, first.y * height, lineWidth / 2, 0, 2 * Math.PI);
    context.fill();
  } else {
    context.moveTo(first.x * width, first.y * height);
    for (const { x, y } of others) context.lineTo(x * width, y * height);
    context.stroke();
  }
  context.restore();
}
