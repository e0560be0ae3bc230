import type { Clock } from '../../platform';
import type { UploadProgress } from '../../transfer/transfer';

/** Enough for a few photos, and too short for anybody to wonder where a text has gone. */
const PATIENCE_MS = 10_000;
/** Where nothing has moved for so long, nothing is on its way. */
const MAX_SILENCE_MS = 3000;
/** Most lines need longer for these, and for whatever waits behind them. */
const LARGE_FILE_BYTES = 16 * 1024 * 1024;

/** A file that somebody has sent. It may still wait for its turn, or for a network. */
export interface ExpectedFile {
  readonly writtenAt: number;
  noteProgress(phase: UploadProgress['phase']): void;
  /** Its message has been handed over, or never will be. */
  end(): void;
}

/** Files on their way to the server. What is written after them waits a moment, so that it arrives after them. */
export interface PendingUploads {
  expect(file: { roomId: string; size: number; writtenAt: number }): ExpectedFile;
  /** Whether a text of that time has to wait. If so, `onRelease` follows. */
  holdsBack(roomId: string, writtenAt: number): boolean;
  /** The connection is back: only now can they go on. */
  renewPatience(): void;
  /** All of them without a connection; else those that get nowhere. */
  countWaiting(isConnected: boolean): number;
}

interface Upload {
  roomId: string;
  size: number;
  writtenAt: number;
  patientUntil: number;
  isStuck: boolean;
}

interface UploadEvents {
  onChange(): void;
  /** What was held back in this room may go on now. */
  onRelease(roomId: string): void;
}

export function createPendingUploads(clock: Clock, { onChange, onRelease }: UploadEvents): PendingUploads {
  /** In the order in which they were sent. */
  const pending = new Set<Upload>();
  let movedAt = 0;

  return {
    expect({ roomId, size, writtenAt }) {
      movedAt = clock.now();
      const upload: Upload = { roomId, size, writtenAt, patientUntil: movedAt + PATIENCE_MS, isStuck: false };
      pending.add(upload);
      onChange();
      return {
        writtenAt,
        noteProgress: (phase) => {
          const isStuck = phase === 'waiting' || phase === 'retrying';
          if (!isStuck) movedAt = clock.now();
          if (isStuck === upload.isStuck) return;
          upload.isStuck = isStuck;
          onChange();
        },
        end: () => {
          if (!pending.delete(upload)) return;
          movedAt = clock.now();
          onChange();
          onRelease(roomId);
        },
      };
    },
    holdsBack(roomId, writtenAt) {
      const earlier = [...pending].filter((upload) => upload.roomId === roomId && upload.writtenAt < writtenAt);
      const large = earlier.findIndex(({ size }) => size > LARGE_FILE_BYTES);
      const awaited = large < 0 ? earlier : earlier.slice(0, large);
      const now = clock.now();
      // The device's clock may have been set back.
      movedAt = Math.min(movedAt, now);
      for (const upload of awaited) upload.patientUntil = Math.min(upload.patientUntil, now + PATIENCE_MS);
      const patientUntil = Math.max(0, ...awaited.map((upload) => upload.patientUntil));
      const waitMs = Math.min(patientUntil, movedAt + MAX_SILENCE_MS) - now;
      if (waitMs > 0) clock.after(waitMs, () => onRelease(roomId));
      return waitMs > 0;
    },
    renewPatience() {
      movedAt = clock.now();
      for (const upload of pending) upload.patientUntil = movedAt + PATIENCE_MS;
    },
    countWaiting: (isConnected) => [...pending].filter(({ isStuck }) => isStuck || !isConnected).length,
  };
}
