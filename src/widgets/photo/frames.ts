import { detectImageFormatFromBlob } from './imageFormat';

/** The browser's own decoder for single frames. Its owner closes it. */
export async function openFrames(file: Blob): Promise<ImageDecoder> {
  // An animated AVIF is the only moving picture that we can't name.
  const type = (await detectImageFormatFromBlob(file))?.mime ?? 'image/avif';
  const decoder = new ImageDecoder({ data: file.stream(), type });
  await decoder.completed;
  return decoder;
}

/** Whether a page of ours can play this picture frame by frame. */
export async function hasPlayableFrames(file: Blob): Promise<boolean> {
  if (typeof ImageDecoder === 'undefined') return false;
  let decoder: ImageDecoder | undefined;
  try {
    decoder = await openFrames(file);
    return (decoder.tracks.selectedTrack?.frameCount ?? 0) > 1 && (await canRepeatFrames(decoder));
  } catch {
    return false;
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
