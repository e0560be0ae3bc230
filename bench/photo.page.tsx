/*
 * Mounts the photo editor in the page and times it from outside, through its canvas alone. Both
 * measurements open it with the same helper, which returns once a pixel of the canvas can be read.
 * One compares that opening with decoding the same file; the other sends pointer events and reads
 * the pixel under each of them to see its line.
 */
import { createRoot } from 'react-dom/client';
import { PhotoEditorModal } from '../src/widgets/photo/PhotoEditorModal';
import { samplePhoto } from '../src/widgets/testing/samplePhoto';
import { compareSpeed } from './compareSpeed';

const nothing = () => undefined;

async function openEditor(file: File) {
  const place = document.body.appendChild(document.createElement('div'));
  const root = createRoot(place);
  root.render(<PhotoEditorModal file={file} initialCaption="" onCancel={nothing} onConfirm={nothing} />);
  // React may render after `render` has returned, so the canvas is awaited. The search covers the
  // whole document: an earlier editor has to be closed first, or its canvas could be taken for the
  // new one.
  const canvas = await new Promise<HTMLCanvasElement>((resolve) => {
    const observer = new MutationObserver(() => {
      const found = document.querySelector('canvas');
      if (!found) return;
      observer.disconnect();
      resolve(found);
    });
    observer.observe(document.body, { childList: true, subtree: true });
  });
  readPixel(canvas, 0, 0); // the browser draws only when somebody looks
  const close = () => {
    root.unmount();
    place.remove();
  };
  return { canvas, close };
}

/**
 * Takes the place as fractions of the canvas: 0.5 on a width of 4000 is column 2000. At 1 it would
 * lie just outside, where pixels read as transparent.
 */
function readPixel(canvas: HTMLCanvasElement, x: number, y: number): string {
  const pixel = canvas.getContext('2d')?.getImageData(x * canvas.width, y * canvas.height, 1, 1).data;
  return pixel?.join() ?? '';
}

export async function opening(width: number, height: number): Promise<number> {
  const file = await samplePhoto(width, height);
  const sides = {
    own: async () => (await openEditor(file)).close(),
    bare: async () => (await createImageBitmap(file)).close(),
  };
  return compareSpeed(sides, 15);
}

/** The longest time in ms between a movement and its line on the picture, in the quietest of some strokes. */
export async function drawing(width: number, height: number, movements: number): Promise<number> {
  const { canvas } = await openEditor(await samplePhoto(width, height));
  // Only real fingers can be captured.
  Element.prototype.setPointerCapture = nothing;
  const tabs = [...document.querySelectorAll<HTMLElement>('[role=tab]')];
  tabs[1]?.click();
  await new Promise(requestAnimationFrame);

  const box = canvas.getBoundingClientRect();
  const move = (kind: string, x: number, y: number) => {
    const place = { clientX: box.x + x * box.width, clientY: box.y + y * box.height };
    canvas.dispatchEvent(new PointerEvent(kind, { pointerId: 1, bubbles: true, ...place }));
  };
  const strokes: number[] = [];
  // Strokes run at heights from 0.1 to 0.8, each on its own line, so the pixels ahead are not yet
  // covered by an earlier one.
  for (let stroke = 1; stroke <= 8; stroke += 1) {
    const y = stroke / 10;
    let longest = 0;
    move('pointerdown', 0.05, y);
    await new Promise(requestAnimationFrame);
    for (let step = 1; step <= movements; step += 1) {
      // With 60 movements the pointer goes from 0.065 to 0.95 in even steps.
      const x = 0.05 + (0.9 * step) / movements;
      const before = readPixel(canvas, x, y);
      const start = performance.now();
      move('pointermove', x, y);
      // Reading inside the measured time forces the drawing to finish. An unchanged pixel means
      // that the line is late or missing, and no figure would make sense.
      if (readPixel(canvas, x, y) === before) throw new Error('Nothing was drawn');
      longest = Math.max(longest, performance.now() - start);
      await new Promise(requestAnimationFrame);
    }
    move('pointerup', 0.95, y);
    strokes.push(longest);
  }
  return Math.min(...strokes);
}
