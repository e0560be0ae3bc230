/*
 * Times the opening of a large photo in eight rounds and returns a line of whole milliseconds for
 * each: bare decoding, `openPicture`, the editor's canvas appearing, and that canvas being
 * readable. The last two share one start, so the fourth figure includes the third.
 */
import { createRoot } from 'react-dom/client';
import { samplePhoto } from '../src/widgets/gallery/samplePhoto';
import { openPicture } from '../src/widgets/photo/openPicture';
import { PhotoEditorModal } from '../src/widgets/photo/PhotoEditorModal';
export async function go() {
  const file = await samplePhoto(4000, 3000);
  const out: string[] = [];
  for (let i = 0; i < 8; i++) {
    let s = performance.now();
    (await createImageBitmap(file)).close();
    const bare = performance.now() - s;
    s = performance.now();
    // Reading a pixel makes the canvas finish its pending drawing, so that this work falls within
    // the measured time.
    const p = await openPicture(file); p.getContext('2d')!.getImageData(0, 0, 1, 1);
    const op = performance.now() - s;
    s = performance.now();
    const place = document.body.appendChild(document.createElement('div'));
    const root = createRoot(place);
    root.render(<PhotoEditorModal file={file} initialCaption="" onCancel={() => {}} onConfirm={() => {}} />);
    const canvas = await new Promise<HTMLCanvasElement>((resolve) => {
      const o = new MutationObserver(() => { const c = document.querySelector('canvas'); if (c) { o.disconnect(); resolve(c); } });
      o.observe(document.body, { childList: true, subtree: true });
    });
    const seen = performance.now() - s;
    canvas.getContext('2d')!.getImageData(0, 0, 1, 1);
    const all = performance.now() - s;
    // Takes the editor's canvas out of the document; the next round's search would otherwise find
    // the old one.
    root.unmount();
    out.push([bare, op, seen, all].map(Math.round).join(' '));
  }
  return out;
}
