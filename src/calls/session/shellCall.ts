import { type AudioRoutes, nativeCallEnd, nativeCallStart, nativeGetAudioRoutes } from '../../core/native/callAudio';

/** The Android shell keeps a call alive in the background and decides where it is heard. */
export interface ShellCall {
  /** Gives the route in use: a headset that was chosen may have stayed at home. */
  start(route: string): Promise<string>;
  end(): void;
}

export function createShellCall(): ShellCall {
  // One after the other: the end of one call must not overtake the beginning of the next.
  let last: Promise<unknown> = Promise.resolve();
  const enqueue = <Result>(work: () => Promise<Result>): Promise<Result> => {
    const turn = last.then(work);
    last = turn;
    return turn;
  };
  return {
    start: (route) =>
      enqueue(async () => {
        const usable = findRoute(route, await nativeGetAudioRoutes());
        await nativeCallStart(usable);
        return usable;
      }),
    end: () => void enqueue(nativeCallEnd),
  };
}

/** What was chosen, as long as it is there. */
export function findRoute(chosen: string, { routes, active }: AudioRoutes): string {
  const isListed = (route: string) => routes.some(({ id }) => id === route);
  if (routes.length === 0 || isListed(chosen)) return chosen;
  return isListed(active) ? active : 'speaker';
}
