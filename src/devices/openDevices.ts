import { createAbortError } from '../core/failure';

/** What comes when nobody waits for it any more is switched off at once. */
export async function openDevices(constraints: MediaStreamConstraints, signal: AbortSignal): Promise<MediaStream> {
  const stream = await navigator.mediaDevices.getUserMedia(constraints);
  if (!signal.aborted) return stream;
  stopTracks(stream);
  throw createAbortError();
}

/** The part of the constraints that asks for one device and no other. "default" leaves it to the platform. */
export function exactDevice(deviceId: string): Pick<MediaTrackConstraints, 'deviceId'> {
  return deviceId === 'default' ? {} : { deviceId: { exact: deviceId } };
}

export function stopTracks(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}
