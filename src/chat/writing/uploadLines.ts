import type { Batch, Upload } from '../../core/session/upload';
import type { UploadProgress } from '../../core/transfer/transfer';
import type { ChatTexts } from '../chatPolicy';

/** One entry of the upload bar. */
export interface UploadLine {
  id: string;
  /** "Отправка файла", or "[2/3] озеро.jpg": as the layout names it. */
  label: string;
  progress: UploadProgress;
  cancel(): void;
}

interface LineOptions {
  /** Without it, those of all rooms show. */
  roomId?: string;
  isDev: boolean;
  describe: ChatTexts['upload'];
}

/** What was sent at once is one line, which shows the file whose turn it is. */
export function uploadLines(uploads: readonly Upload[], { roomId, isDev, describe }: LineOptions): UploadLine[] {
  const remaining = new Map<Batch, Upload[]>();
  for (const upload of uploads) {
    const { batch } = upload;
    if (!batch || (roomId && batch.roomId !== roomId)) continue;
    const files = remaining.get(batch);
    if (files) files.push(upload);
    else remaining.set(batch, [upload]);
  }
  return [...remaining].flatMap(([{ id, kind, count, cancel }, [current, ...others]]) => {
    if (!current) return [];
    const { fileName, progress } = current;
    const subject = { kind, fileName, place: count - others.length, count };
    return { id, label: describe(subject, progress.phase, isDev), progress, cancel };
  });
}
