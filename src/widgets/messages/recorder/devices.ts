import { createAbortError } from '../../../core/failure';

/** What comes when nobody waits for it any more is switched off at once. */
export async function openDevices(constraints: MediaStreamConstraints, signal: AbortSignal): Promise<MediaStream> {
  const stream = await navigator.mediaDevices.getUserMedia(constraints);
  if (!signal.aborted) return stream;
  stopTracks(stream);
  throw createAbortError();
}

export function stopTracks(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}

export function wait(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}
