import { nativeCallEnd, nativeCallStart, nativeGetAudioRoutes } from '../../core/native/callAudio';
import { createMutex } from '../../core/tools/mutex';
import { findRoute } from '../../devices/audioOutput';

/** The Android shell keeps a call alive in the background and decides where it is heard. */
export interface ShellCall {
  /** Gives the route in use: a headset that was chosen may have stayed at home. */
  start(route: string): Promise<string>;
  end(): void;
}

export function createShellCall(): ShellCall {
  // The end of one call must not overtake the beginning of the next.
  const inTurn = createMutex();
  return {
    start: (route) =>
      inTurn(async () => {
        const usable = findRoute(route, await nativeGetAudioRoutes());
        await nativeCallStart(usable);
        return usable;
      }),
    end: () => void inTurn(nativeCallEnd),
  };
}
