import type { Clock } from '../../../core/platform';

const MAY_RECOVER_MS = 2500;
const MAX_ATTEMPTS = 6;

export interface Restarts {
  iceStateChanged(): void;
  /** Chromium tells of a failure only this way: its ICE state stays "disconnected". */
  connectionFailed(): void;
  /** The network is back: broken connections get all their attempts again. */
  rearm(): void;
  close(): void;
}

interface RestartParts {
  clock: Clock;
  getState(): RTCIceConnectionState;
  /** Signals get through. */
  isOnline(): boolean;
  restart(): void;
}

/** When to look for a new way to the other device after the old one broke. */
export function createRestarts({ clock, getState, isOnline, restart }: RestartParts): Restarts {
  let attempts = 0;
  let cancelTimer = () => {};

  const isBroken = () => getState() === 'failed' || getState() === 'disconnected';
  const isConnected = () => getState() === 'connected' || getState() === 'completed';

  function after(ms: number, run: () => void): void {
    cancelTimer();
    cancelTimer = clock.after(ms, run);
  }

  function attempt(): void {
    if (!isOnline() || attempts === MAX_ATTEMPTS) return;
    attempts += 1;
    const patience = attempts < 3 ? [0, 1500][attempts - 1] : Math.min(attempts * 2000, 8000);
    after(patience ?? 0, () => {
      if (isOnline() && !isConnected()) restart();
    });
  }

  return {
    iceStateChanged: () => {
      if (isConnected()) {
        cancelTimer();
        attempts = 0;
      } else if (getState() === 'disconnected') {
        after(MAY_RECOVER_MS, () => {
          if (isBroken()) attempt();
        });
      } else if (getState() === 'failed') {
        attempt();
      }
    },
    connectionFailed: () => {
      // Browsers that report both would use up two attempts.
      if (getState() !== 'failed') attempt();
    },
    rearm: () => {
      if (!isBroken()) return;
      attempts = 0;
      attempt();
    },
    close: () => cancelTimer(),
  };
}
