export interface ShrinkOrder {
  file: Blob;
  size: ImageBitmapOptions;
}

self.onmessage = async ({ data: { file, size } }: MessageEvent<ShrinkOrder>) => {
  const picture = await createImageBitmap(file, size).catch(() => null);
  self.postMessage(picture, { transfer: picture ? [picture] : [] });
};
