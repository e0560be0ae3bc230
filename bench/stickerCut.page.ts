import { createBgEditor } from '../src/stickers/editor/bgEditor';
import { runAutoBackgroundRemoval } from '../src/stickers/preparation/autoCut';
import { loadStickerPixels } from '../src/stickers/preparation/pixelWorker';
import { exportSticker } from '../src/stickers/preparation/processStickerImage';
import { longestTask } from './longestTask';

/** The longest time in which the page ran no timer while a camera's photo became a sticker, in milliseconds. */
export async function longestPause(byModel: boolean): Promise<number> {
  const file = await cameraPhoto();
  let longest = 0;
  let lastTick = performance.now();
  const tick = () => {
    longest = Math.max(longest, performance.now() - lastTick);
    lastTick = performance.now();
  };
  const timer = setInterval(tick, 4);
  const { picture, usedAi } = await runAutoBackgroundRemoval(await loadStickerPixels(file), { preferAi: byModel });
  await exportSticker(picture, true);
  tick();
  clearInterval(timer);
  if (usedAi !== byModel) throw new Error('The model did not make the cut, so there is nothing to measure');
  return longest;
}

/** The longest task of the page in milliseconds while the magic wand erases the ground of the same photo. */
export async function wandPause(contiguous: boolean): Promise<number> {
  const editor = createBgEditor();
  await editor.open(await cameraPhoto(), false);
  const { picture } = editor.store.getState();
  const pause = await longestTask(async () => {
    editor.eraseWithWand({ x: 5, y: 5 }, { tolerance: 30, contiguous });
    while (editor.store.getState().picture === picture) await new Promise(requestAnimationFrame);
  });
  editor.close();
  return pause;
}

/** 12 megapixels: a red ball on a pale ground. */
function cameraPhoto(): Promise<Blob> {
  const canvas = new OffscreenCanvas(4000, 3000);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('No canvas');
  context.fillStyle = '#e8e4dc';
  context.fillRect(0, 0, 4000, 3000);
  const shading = context.createRadialGradient(1700, 1200, 50, 2000, 1500, 900);
  shading.addColorStop(0, '#f66');
  shading.addColorStop(1, '#811');
  context.fillStyle = shading;
  context.arc(2000, 1500, 900, 0, 2 * Math.PI);
  context.fill();
  return canvas.convertToBlob({ type: 'image/jpeg' });
}
