import { readNumber, readRecord, readText } from '../../../protocol/untrusted';

const DOWNLOAD_STATES = [
  'idle',
  'downloading',
  'verifying',
  'ready',
  'installing',
  'cancelled',
  'error',
  'permission_required',
] as const;

export type DownloadState = (typeof DOWNLOAD_STATES)[number];

/** The state of an update's download, whether the page, the desktop shell or the Android shell runs it. */
export interface DownloadProgress {
  state: DownloadState;
  downloadedBytes: number;
  /** 0 while the size is unknown. */
  totalBytes: number;
  percent: number;
  speedBytesPerSec?: number;
  error?: string;
}

export const INITIAL_PROGRESS: DownloadProgress = { state: 'idle', downloadedBytes: 0, totalBytes: 0, percent: 0 };

export const CANCELLED_PROGRESS: DownloadProgress = { ...INITIAL_PROGRESS, state: 'cancelled' };

export function startingProgress(totalBytes = 0): DownloadProgress {
  return { ...INITIAL_PROGRESS, state: 'downloading', totalBytes };
}

export function isDownloadBusy({ state }: DownloadProgress): boolean {
  return state === 'downloading' || state === 'verifying';
}

export function isDownloadComplete({ state }: DownloadProgress): boolean {
  return state === 'ready' || state === 'installing' || state === 'permission_required';
}

/** A shell's progress event, or null for a state that this client doesn't know. */
export function normalizeProgress(input: unknown): DownloadProgress | null {
  const record = readRecord(input);
  const state = DOWNLOAD_STATES.find((known) => known === record?.state);
  if (!record || !state) return null;
  return {
    state,
    downloadedBytes: readNumber(record.downloadedBytes) ?? 0,
    totalBytes: readNumber(record.totalBytes) ?? 0,
    percent: Math.min(100, Math.round(readNumber(record.percent) ?? 0)),
    speedBytesPerSec: readNumber(record.speedBytesPerSec),
    // A shell may carry the failure of an earlier try along.
    error: (state === 'error' && readText(record.error)) || undefined,
  };
}

const MIB = 1024 * 1024;

/** Empty for an unknown size. */
export function formatFileSizeMb(bytes?: number): string {
  return bytes && bytes > 0 ? `${(bytes / MIB).toFixed(1)} МБ` : '';
}

/** Empty for an unknown speed. */
export function formatSpeedMb(bytesPerSec?: number): string {
  if (!bytesPerSec || bytesPerSec <= 0) return '';
  if (bytesPerSec >= MIB) return `${formatFileSizeMb(bytesPerSec)}/с`;
  return `${Math.max(1, Math.round(bytesPerSec / 1024))} КБ/с`;
}
