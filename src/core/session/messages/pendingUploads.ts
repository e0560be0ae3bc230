import type { Clock } from '../../platform';

/** Long enough for a sticker or a short note, and too short for anybody to wonder where a text has gone. */
const PATIENCE_MS = 3000;

/** Small files on their way to the server. What is written after them waits a moment, so that it arrives after them. */
export interface PendingUploads {
  /** Returns what to call once the file's message has been handed over, or never will be. */
  expectFile(roomId: string, sentAt: number): () => void;
  /** Settles once nothing that was sent to this room before that time is still uploading, but soon in any case. */
  before(roomId: string, writtenAt?: number): Promise<void>;
  /** The connection is back: only now can they go on. */
  renewPatience(): void;
}

export function createPendingUploads(clock: Clock): PendingUploads {
  const pending = new Set<{ roomId: string; sentAt: number; patientUntil: number; end: Promise<void> }>();

  return {
    expectFile(roomId, sentAt) {
      let markEnd = () => {};
      const end = new Promise<void>((resolve) => {
        markEnd = resolve;
      });
      const upload = { roomId, sentAt, patientUntil: clock.now() + PATIENCE_MS, end };
      pending.add(upload);
      return () => {
        pending.delete(upload);
        markEnd();
      };
    },
    async before(roomId, writtenAt = 0) {
      const now = clock.now();
      const earlier = [...pending].filter(
        (upload) => upload.roomId === roomId && upload.sentAt < writtenAt && upload.patientUntil > now,
      );
      if (earlier.length === 0) return;
      const patience = Math.max(...earlier.map(({ patientUntil }) => patientUntil)) - now;
      await new Promise<void>((resolve) => {
        const cancelTimer = clock.after(patience, resolve);
        void Promise.all(earlier.map(({ end }) => end)).then(() => {
          cancelTimer();
          resolve();
        });
      });
    },
    renewPatience() {
      for (const upload of pending) upload.patientUntil = clock.now() + PATIENCE_MS;
    },
  };
}
