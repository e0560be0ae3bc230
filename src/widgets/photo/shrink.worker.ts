/**
 * Shrinks one picture off the page's thread and posts back a WebP data address, PNG where WebP
 * can't be written, or null when any step fails.
 */
export interface ShrinkOrder {
  picture: Blob | VideoFrame;
  size: ImageBitmapOptions;
}

self.onmessage = async ({ data: { picture, size } }: MessageEvent<ShrinkOrder>) => {
  self.postMessage(await shrink(picture, size).catch(() => null));
};

async function shrink(picture: Blob | VideoFrame, size: ImageBitmapOptions): Promise<string> {
  const small = await createImageBitmap(picture, size);
  // A frame holds its memory until closed, so it goes once the bitmap exists. A Blob has no close.
  if (!(picture instanceof Blob)) picture.close();
  const canvas = new OffscreenCanvas(small.width, small.height);
  canvas.getContext('2d')?.drawImage(small, 0, 0);
  small.close();
  // A browser that can't write this kind makes a PNG.
  const file = await canvas.convertToBlob({ type: 'image/webp', quality: 0.9 });
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = reject;
    reader.readAsDataURL(file);
  });
}
