import { detectImageFormatFromBlob } from './imageFormat';

/** The browser's own decoder for single frames of `data`, which `start` tells the kind of. Its owner closes it. */
export async function openFrames(start: Blob, data: ReadableStream | ArrayBuffer): Promise<ImageDecoder> {
  // Of all pictures that browsers open, these two are the only ones that we can't name.
  const unnamed = start.type === 'image/bmp' ? start.type : 'image/avif';
  return new ImageDecoder({ data, type: (await detectImageFormatFromBlob(start))?.mime ?? unnamed });
}

/** Firefox returns the same frame object every time: once closed, it can't be drawn in the next loop. */
export async function canRepeatFrames(decoder: ImageDecoder): Promise<boolean> {
  (await decoder.decode({ frameIndex: 0 })).image.close();
  const { image } = await decoder.decode({ frameIndex: 0 });
  const isOpen = image.displayWidth > 0;
  image.close();
  return isOpen;
}
