/** Every frame as RGBA, as the browser's own decoder shows it. */
export async function decodeInBrowser(data: Uint8Array): Promise<number[][]> {
  const decoder = new ImageDecoder({ data, type: 'image/gif' });
  // The frame count is final only once all the data has been taken in, so both promises are
  // awaited before the loop reads it.
  await Promise.all([decoder.tracks.ready, decoder.completed]);
  const frames: number[][] = [];
  for (let frameIndex = 0; frameIndex < (decoder.tracks.selectedTrack?.frameCount ?? 0); frameIndex += 1) {
    const { image } = await decoder.decode({ frameIndex });
    frames.push([...readPixels(image, image.displayWidth, image.displayHeight)]);
    // A decoded frame holds its memory until it is closed, so its pixels are copied out first.
    image.close();
  }
  decoder.close();
  return frames;
}

/**
 * Draws without scaling: an area larger than the picture stays transparent.
 */
export function readPixels(picture: CanvasImageSource, width: number, height: number): Uint8ClampedArray {
  const context = new OffscreenCanvas(width, height).getContext('2d');
  if (!context) throw new Error('No canvas');
  context.drawImage(picture, 0, 0);
  return context.getImageData(0, 0, width, height).data;
}
