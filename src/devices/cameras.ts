import { wait } from '../core/tools/wait';
import { exactDevice, openDevices } from './openDevices';

/** The front or the rear camera. */
export type CameraFacing = 'user' | 'environment';

/** Some phones need a moment before another camera, or the same one again, can be opened. */
const RELEASE_MS = 150;

const LABELS: Record<CameraFacing, RegExp> = {
  environment: /back|rear|environment|main|тыл|задн/i,
  user: /front|user|selfie|перед|фронт/i,
};

interface CurrentCamera {
  facing: CameraFacing;
  deviceId: string | undefined;
  /** Switches it off: many devices can't have two open. */
  release: () => void;
}

interface NextCamera {
  /** None when not even the old camera opens again. */
  stream: MediaStream | null;
  facing: CameraFacing;
  isOnlyOne: boolean;
}

/** Changes to the camera on the other side; where there is none, back to the one it was. */
export async function openOtherCamera(
  current: CurrentCamera,
  signal: AbortSignal,
  picture: MediaTrackConstraints,
): Promise<NextCamera> {
  const wanted = current.facing === 'user' ? 'environment' : 'user';
  const devices = await navigator.mediaDevices.enumerateDevices().catch(() => []);
  current.release();
  await wait(RELEASE_MS);

  const open = (camera: MediaTrackConstraints) => tryCamera({ ...picture, ...camera }, signal);
  const openById = (deviceId: string | undefined) => (deviceId ? open(exactDevice(deviceId)) : null);

  const other =
    (await open({ facingMode: { exact: wanted } })) ??
    (await openById(chooseCamera(devices, wanted, current.deviceId)));
  if (other) return { stream: other, facing: wanted, isOnlyOne: false };

  const same = (await openById(current.deviceId)) ?? (await open({ facingMode: current.facing })) ?? (await open({}));
  return { stream: same, facing: current.facing, isOnlyOne: true };
}

/** Computers don't know where their cameras look: the name decides, or just another one. */
export function chooseCamera(
  devices: Pick<MediaDeviceInfo, 'kind' | 'deviceId' | 'label'>[],
  wanted: CameraFacing,
  currentId: string | undefined,
): string | undefined {
  const others = devices.filter(({ kind, deviceId }) => kind === 'videoinput' && deviceId && deviceId !== currentId);
  return (others.find(({ label }) => LABELS[wanted].test(label)) ?? others[0])?.deviceId;
}

async function tryCamera(video: MediaTrackConstraints, signal: AbortSignal): Promise<MediaStream | null> {
  for (const isLastAttempt of [false, true]) {
    signal.throwIfAborted();
    try {
      return await openDevices({ video }, signal);
    } catch (error) {
      const isBusy = error instanceof Error && ['NotReadableError', 'TrackStartError'].includes(error.name);
      if (!isBusy || isLastAttempt) break;
      await wait(RELEASE_MS);
    }
  }
  signal.throwIfAborted();
  return null;
}
