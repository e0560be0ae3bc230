import { callShell, getDynamicCallPlugin, hasSubstituteCallPlugin, onPluginEvent, shellPlatform } from './shell';

/** `wsUrl` is the local address from which the captured screen is read. */
export interface NativeScreenShareStart {
  started: boolean;
  cancelled?: boolean;
  error?: string;
  wsUrl?: string;
  width?: number;
  height?: number;
}

interface ScreenCapture {
  startScreenShare(): Promise<NativeScreenShareStart>;
  stopScreenShare(): Promise<void>;
}

export function isNativeScreenShareSupported(): boolean {
  const isOffered = Boolean(getDynamicCallPlugin<ScreenCapture>()?.startScreenShare);
  return isOffered && (hasSubstituteCallPlugin() || shellPlatform() !== 'ios');
}

/** Through the shell, or as browsers do it. */
export function canScreenShare(): boolean {
  const devices: Partial<MediaDevices> | undefined = navigator.mediaDevices;
  return isNativeScreenShareSupported() || Boolean(devices?.getDisplayMedia);
}

export async function nativeStartScreenShare(): Promise<NativeScreenShareStart> {
  const answer = await getDynamicCallPlugin<ScreenCapture>()?.startScreenShare?.();
  return answer ?? { started: false, error: 'Захват экрана недоступен' };
}

export function nativeStopScreenShare(): Promise<void> {
  return callShell(() => getDynamicCallPlugin<ScreenCapture>()?.stopScreenShare?.());
}

/** The capture was ended on the shell's side, for example from the system's own bar. */
export function onNativeScreenShareStopped(listener: () => void): () => void {
  return onPluginEvent(getDynamicCallPlugin(), 'screenShareStopped', listener);
}
