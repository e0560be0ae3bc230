import { createCompositor } from '../src/profile/gif/compositor';
import { createGifWriter } from '../src/profile/gif/gifWriter';
import { parseGif } from '../src/profile/gif/parseGif';
import { noise } from '../src/profile/gif/testing/buildGif';
import { sliceImageToPanoramaFiles } from '../src/profile/panorama/slicePanorama';
import { compareSpeed } from './compareSpeed';

const [WIDTH, HEIGHT, FRAMES] = [480, 270, 60];
const CUT = { id: '3x1', cols: 3, rows: 1, recommendedLayout: 'grid-3', recommendedGap: 'none' };

const bytes = filmGif();

/** Both sides end with every frame as a whole picture in RGBA. */
export function decoding(): Promise<number> {
  return compareSpeed({
    async own() {
      const gif = parseGif(bytes);
      if (!gif) throw new Error('The GIF was refused');
      const compositor = createCompositor(gif);
      for (let index = 0; index < FRAMES; index += 1) compositor.seek(index);
    },
    async bare() {
      const decoder = new ImageDecoder({ data: bytes, type: 'image/gif' });
      for (let frameIndex = 0; frameIndex < FRAMES; frameIndex += 1)
        (await decoder.decode({ frameIndex })).image.close();
      decoder.close();
    },
  });
}

/** The longest time in ms for which a timer of the page had to wait. */
export async function slicing(): Promise<number> {
  const file = new File([bytes], 'film.gif');
  let longest = 0;
  let last = performance.now();
  const note = () => {
    longest = Math.max(longest, performance.now() - last);
    last = performance.now();
  };
  const timer = setInterval(note, 4);
  const { files } = await sliceImageToPanoramaFiles(file, CUT);
  note();
  clearInterval(timer);
  if (files.some(({ type }) => type !== 'image/gif')) throw new Error('The tiles are not animated');
  return longest;
}

/** Moving waves with grain, which compress about as badly as a piece of film. */
function filmGif() {
  const writer = createGifWriter(WIDTH, HEIGHT, 0);
  const rgba = new Uint8ClampedArray(WIDTH * HEIGHT * 4).fill(255);
  for (let frame = 0; frame < FRAMES; frame += 1) {
    for (const [at, grain] of noise(WIDTH * HEIGHT, 12, frame).entries()) {
      const [x, y] = [at % WIDTH, Math.floor(at / WIDTH)];
      rgba[at * 4] = 120 + 100 * Math.sin((x + 4 * frame) / 50) + grain;
      rgba[at * 4 + 1] = 120 + 100 * Math.sin((y - 2 * frame) / 40) + grain;
      rgba[at * 4 + 2] = (x + y) / 3 + grain;
    }
    writer.addFrame(rgba, 4);
  }
  return writer.finish();
}
