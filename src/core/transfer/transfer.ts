import type { UploadResult } from '../../../protocol/records';

export interface UploadProgress {
  percent: number;
  loadedBytes: number;
  totalBytes: number;
  phase: 'preparing' | 'uploading' | 'retrying' | 'finalizing';
  /** Only while retrying: which retry is about to start, from 1. */
  retryAttempt?: number;
}

export interface UploadRequest {
  file: Blob;
  fileName: string;
  roomKey: CryptoKey;
  userId: string;
  isDev: boolean;
  signal?: AbortSignal;
  onProgress?: (progress: UploadProgress) => void;
}

export interface DownloadRequest {
  url: string;
  roomKey: CryptoKey | null;
  mimeType: string;
  signal?: AbortSignal;
  onProgress?: (percent: number) => void;
}

/** Moves files between this device and the server, encrypted on the way. */
export interface FileTransfer {
  uploadEncryptedFile(request: UploadRequest): Promise<UploadResult>;
  downloadAndDecryptFile(request: DownloadRequest): Promise<Blob>;
}
