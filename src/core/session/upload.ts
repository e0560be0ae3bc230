import type { OutgoingMessage } from '../../../protocol/records';
import type { UploadProgress } from '../transfer/transfer';

/** What somebody sends at once: one line of an upload bar, which is cancelled as a whole. */
export interface Batch {
  id: string;
  /** Whose upload bar shows it. */
  roomId: string;
  kind: 'file' | 'voice' | 'video_note' | 'sticker' | 'forward';
  count: number;
  cancel(): void;
}

/** A file that is on its way, from the moment when somebody sends it. */
export interface Upload {
  fileName: string;
  progress: UploadProgress;
  /** Absent for what goes without a bar. */
  batch?: Batch;
}

/** Tells what has changed. */
export type ReportProgress = (change: Partial<UploadProgress>) => void;

export interface NewUpload extends Omit<Upload, 'progress'> {
  size: number;
  /** Brings the file to the server, and gives its message. */
  run(report: ReportProgress): Promise<OutgoingMessage>;
}

const FILM_BYTES = 16 * 1024 * 1024;

/** Most lines need minutes for it, and for whatever waits behind it. */
export function isFilm(bytes: number): boolean {
  return bytes > FILM_BYTES;
}
