import type { Size } from '../../widgets/photo/crop';
import { type Framing, getCoverSize } from './framing';
import type { CropAspect } from './readFileForCrop';

const OUTPUT_SIZES = {
  '1:1': { width: 512, height: 512 },
  '16:9': { width: 1280, height: 720 },
} satisfies Record<CropAspect, Size>;

/** Shows through transparent pictures. */
const GROUND = '#061024';

/** What the viewport shows, as a PNG of the fixed output size. An avatar is cut to a circle. */
export async function renderCrop(picture: HTMLImageElement, aspect: CropAspect, viewport: Size, framing: Framing) {
  const { width, height } = OUTPUT_SIZES[aspect];
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d');
  if (!context) throw new Error('No drawing context');

  if (aspect === '1:1') {
    context.arc(width / 2, height / 2, width / 2, 0, 2 * Math.PI);
    context.clip();
  }
  context.fillStyle = GROUND;
  context.fillRect(0, 0, width, height);

  // Each axis has its own factor: the viewport's height is rounded, and one factor would leave a line of ground.
  const cover = getCoverSize({ width: picture.naturalWidth, height: picture.naturalHeight }, viewport);
  context.scale(width / viewport.width, height / viewport.height);
  context.translate(viewport.width / 2 + framing.x, viewport.height / 2 + framing.y);
  context.scale(framing.zoom, framing.zoom);
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture, -cover.width / 2, -cover.height / 2, cover.width, cover.height);

  const png = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'));
  if (!png) throw new Error('The canvas gave no PNG');
  return png;
}
