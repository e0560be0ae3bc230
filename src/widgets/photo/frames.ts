import { detectImageFormatFromBlob } from './imageFormat';

/** The browser's own decoder for single frames. Its owner closes it. */
export async function openFrames(file: Blob): Promise<ImageDecoder> {
  // Of all pictures that browsers open, these two are the only ones that we can't name.
  const unnamed = file.type === 'image/bmp' ? file.type : 'image/avif';
  const type = (await detectImageFormatFromBlob(file))?.mime ?? unnamed;
  const decoder = new ImageDecoder({ data: file.stream(), type });
  await decoder.completed;
  return decoder;
}

/** Whether a page of ours can draw this picture frame by frame, be it a single one. Null if it is damaged. */
export async function hasPlayableFrames(file: Blob): Promise<boolean | null> {
  if (typeof ImageDecoder === 'undefined') return false;
  let decoder: ImageDecoder | undefined;
  try {
    decoder = await openFrames(file);
    const { frameCount = 0 } = decoder.tracks.selectedTrack ?? {};
    return frameCount === 1 || (frameCount > 1 && (await canRepeatFrames(decoder)));
  } catch {
    return null;
  } finally {
    decoder?.close();
  }
}

/** Firefox returns the same frame object every time: once closed, it can't be drawn in the next loop. */
export async function canRepeatFrames(decoder: ImageDecoder): Promise<boolean> {
  (await decoder.decode({ frameIndex: 0 })).image.close();
  const { image } = await decoder.decode({ frameIndex: 0 });
  const isOpen = image.displayWidth > 0;
  image.close();
  return isOpen;
}
