import { Failure } from '../../../core/failure';

/** Android gives a screen as the shell captures it. */
export type AcquireScreenStream = () => Promise<MediaStream | null>;

/** Leaves the call itself out of what the others hear, where the platform can. */
const SOUND = { restrictOwnAudio: true } as MediaTrackConstraints;
const PICTURE = { frameRate: { ideal: 30, max: 60 } } satisfies MediaTrackConstraints;

const CANCELLED = /cancel|denied|permission|dismissed|error starting screen capture/i;

/** Null when the person changed their mind. */
export async function captureScreen(acquire?: AcquireScreenStream): Promise<MediaStream | null> {
  if (acquire) return acquire();
  const devices: Partial<MediaDevices> | undefined = navigator.mediaDevices;
  if (!devices?.getDisplayMedia) throw new Failure('Демонстрация экрана не поддерживается на этом устройстве');
  try {
    return await devices.getDisplayMedia({ video: PICTURE, audio: SOUND });
  } catch (error) {
    if (isCancelled(error) || CANCELLED.test(String(error))) return null;
  }
  try {
    return await devices.getDisplayMedia({ video: PICTURE });
  } catch (error) {
    if (isCancelled(error)) return null;
    throw error;
  }
}

function isCancelled(error: unknown): boolean {
  return error instanceof Error && ['NotAllowedError', 'AbortError'].includes(error.name);
}
