import type { Clock } from '../../../core/platform';

const MAY_RECOVER_MS = 2500;
/** Before each new connection, until one works. The last wait is repeated as long as the call lasts. */
const PATIENCE_MS = [0, 1500, 6000, 8000, 8000, 8000, 15_000];
/** When both sides see the same failure, one of them builds the new connection. */
const HEAD_START_MS = 1000;
/** Not every browser reports that it has given up. */
const MAX_CONNECTING_MS = 30_000;
/** Two browsers that disagree may do so again as soon as they are connected. */
const PROVEN_MS = 10_000;

export interface Restarts {
  /** There is a connection: the first one, or another in its place, whichever side began it. */
  opened(): void;
  stateChanged(): void;
  /** Only a new connection helps, even if this one says that it is connected. */
  replace(): void;
  /** The network is back: what is broken is mended at once. */
  rearm(): void;
  close(): void;
}

interface RestartParts {
  clock: Clock;
  getState(): RTCPeerConnectionState;
  /** Signals get through. */
  isOnline(): boolean;
  /** Lets the other side begin. */
  isPolite(): boolean;
  /** Looks for another path for the same connection. */
  findPath(): void;
  /** Puts a new connection in its place, here and on the other side. */
  renew(): void;
}

/** When to mend the way to another device. It never gives up: people wait in a call until they hear each other again. */
export function createRestarts({ clock, getState, isOnline, isPolite, findPath, renew }: RestartParts): Restarts {
  let attempts = 0;
  let isBeingReplaced = false;
  let cancelTimer = () => {};

  /** Without a way for signals it stays as it is: when the channel returns, the call is joined again. */
  function after(ms: number, run: () => void): void {
    cancelTimer();
    cancelTimer = clock.after(ms, () => {
      if (isOnline()) run();
    });
  }

  function tryAnotherPath(): void {
    findPath();
    after(MAX_CONNECTING_MS, replace);
  }

  function replace(): void {
    if (isBeingReplaced) return;
    isBeingReplaced = true;
    const patience = PATIENCE_MS[Math.min(attempts, PATIENCE_MS.length - 1)] ?? 0;
    attempts += 1;
    after(patience + (isPolite() ? HEAD_START_MS : 0), renew);
  }

  return {
    opened: () => {
      isBeingReplaced = false;
      after(MAX_CONNECTING_MS, replace);
    },
    stateChanged: () => {
      const state = getState();
      // Firefox may find a path again after a failure, but sends nothing on it any more.
      if (isBeingReplaced) return;
      if (state === 'connected') {
        after(PROVEN_MS, () => {
          attempts = 0;
        });
      } else if (state === 'disconnected') {
        after(MAY_RECOVER_MS, tryAnotherPath);
      } else if (state === 'failed') {
        replace();
      }
    },
    replace,
    rearm: () => {
      const state = getState();
      if (state === 'connected' && !isBeingReplaced) return;
      attempts = 0;
      if (state === 'disconnected' && !isBeingReplaced) return after(0, tryAnotherPath);
      isBeingReplaced = false;
      replace();
    },
    close: () => cancelTimer(),
  };
}
