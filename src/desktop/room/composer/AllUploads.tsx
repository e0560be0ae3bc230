import { useStore } from 'zustand';
import { UploadBar } from '../../../chat/ui/bars/UploadBar';
import { useChat } from '../../../chat/ui/useChat';
import type { UploadProgress } from '../../../core/transfer/transfer';
import { formatFileSize } from '../../../widgets/format/size';
import css from './AllUploads.module.css';

/**
 * The uploads of every room: one that was started elsewhere can still be watched and cancelled. Where there is no
 * composer to hold it, it stands alone at the bottom of the pane.
 */
export function AllUploads({ isAlone = false }: { isAlone?: boolean }) {
  const { uploads } = useChat();
  const isIdle = useStore(uploads.store, (transfers) => transfers.length === 0);
  if (isIdle) return null;

  return (
    <div className={isAlone ? css.alone : css.uploads}>
      <UploadBar uploads={uploads} prefix="Загрузка: " cancelText="Отмена" renderProgress={renderProgress} />
    </div>
  );
}

function renderProgress({ phase, retryAttempt, loadedBytes, totalBytes, percent }: UploadProgress) {
  return (
    <>
      {phase === 'waiting' && <span className={css.retry}>Ждёт связи…</span>}
      {phase === 'retrying' && <span className={css.retry}>Повтор ({retryAttempt ?? 1})…</span>}
      {totalBytes > 0 && `${formatFileSize(loadedBytes)} / ${formatFileSize(totalBytes)} `}({Math.round(percent)}%)
    </>
  );
}
