import { filterColours } from './colourFilter';
import { cropPixels, type Size } from './crop';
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
      paintStroke(context, stroke, size, strokeWidth(stroke, size, sent), mosaic);

    const finished = snapshot.strokes.slice(0, -1);
    const look = [snapshot.rotation, snapshot.flipH, snapshot.flipV, buildCssFilter(snapshot)].join();
    if (look !== groundLook || !groundStrokes.every((stroke, index) => stroke === finished[index])) {
      paintPicture(picture, snapshot, resize(ground, size), size);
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

/**
 * Draws only the kept part, from the original: a small piece of a large picture stays sharp.
 * `picture` is the reduced one that the editor shows; strokes and mosaic are measured on it, so they cover the same.
 */
export function renderCrop(
  original: ImageBitmap,
  picture: Picture,
  snapshot: PhotoEditSnapshot,
  ground?: string,
): Picture {
  const shown = turnedSize(picture, snapshot.rotation);
  const mosaic = document.createElement('canvas');
  const filtered = document.createElement('canvas');
  paintPicture(picture, snapshot, resize(filtered, shown), shown);
  shrinkSmoothly(filtered, mosaic, mosaicCells(shown));

  const frame = turnedSize(original, snapshot.rotation);
  const kept = cropPixels(snapshot.crop, frame);
  const size = fitSide(kept, EXPORT_SIDE);
  const context = resize(document.createElement('canvas'), size);
  context.scale(size.width / kept.width, size.height / kept.height);
  context.translate(-kept.left, -kept.top);
  paintPicture(original, snapshot, context, frame, ground);
  for (const stroke of snapshot.strokes) paintStroke(context, stroke, frame, strokeWidth(stroke, frame, shown), mosaic);
  return context.canvas;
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

export function shrinkSmoothly(from: ImageBitmap | HTMLImageElement | Picture, to: Picture, size: Size): void {
  const context = resize(to, size);
  // To half its size and no further, the quick way looks the same.
  context.imageSmoothingQuality = from.width > 2 * size.width ? 'high' : 'low';
  context.drawImage(from, 0, 0, size.width, size.height);
}

function paintPicture(
  picture: ImageBitmap | Picture,
  snapshot: PhotoEditSnapshot,
  context: CanvasRenderingContext2D,
  { width, height }: Size,
  ground?: string,
): void {
  const own = turnedSize({ width, height }, snapshot.rotation);
  const filter = buildCssFilter(snapshot);
  context.save();
  const hasFilters = 'filter' in context;
  if (hasFilters) context.filter = filter;
  context.imageSmoothingQuality = 'high';
  if (ground) {
    context.fillStyle = ground;
    context.fillRect(0, 0, width, height);
  }
  context.translate(width / 2, height / 2);
  context.rotate((snapshot.rotation * Math.PI) / 180);
  context.scale(snapshot.flipH ? -1 : 1, snapshot.flipV ? -1 : 1);
  context.drawImage(picture, -own.width / 2, -own.height / 2, own.width, own.height);
  context.restore();
  if (!hasFilters) filterColours(context, filter);
}

function paintStroke(
  context: CanvasRenderingContext2D,
  stroke: Stroke,
  frame: Size,
  lineWidth: number,
  mosaic: Picture,
): void {
  context.save();
  context.lineWidth = lineWidth;
  context.lineCap = 'round';
  context.lineJoin = 'round';
  if (stroke.tool === 'mosaic') {
    // The cells of a transparent picture are transparent too: what lies under them has to go first.
    context.globalCompositeOperation = 'destination-out';
    tracePoints(context, stroke, frame, '#000');
    // Adding, not covering: on the stroke's soft edge both passes sum up to full opacity, without a seam.
    context.globalCompositeOperation = 'lighter';
    // Each cell blown up with hard edges.
    context.imageSmoothingEnabled = false;
    const cells = context.createPattern(mosaic, 'repeat');
    cells?.setTransform(new DOMMatrix().scale(frame.width / mosaic.width, frame.height / mosaic.height));
    tracePoints(context, stroke, frame, cells ?? stroke.color);
  } else {
    tracePoints(context, stroke, frame, stroke.color);
  }
  context.restore();
}

function tracePoints(
  context: CanvasRenderingContext2D,
  { points }: Stroke,
  { width, height }: Size,
  paint: string | CanvasPattern,
): void {
  const [first, ...others] = points;
  if (!first) return;
  context.fillStyle = paint;
  context.strokeStyle = paint;
  context.beginPath();
  if (others.length === 0) {
    context.arc(first.x * width, first.y * height, context.lineWidth / 2, 0, 2 * Math.PI);
    context.fill();
  } else {
    context.moveTo(first.x * width, first.y * height);
    for (const { x, y } of others) context.lineTo(x * width, y * height);
    context.stroke();
  }
}
