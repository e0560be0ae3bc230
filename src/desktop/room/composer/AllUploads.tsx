import { useStore } from 'zustand';
import { UploadBar } from '../../../chat/ui/bars/UploadBar';
import type { UploadProgress } from '../../../core/transfer/transfer';
import { formatFileSize } from '../../../widgets/format/size';
import { useSession } from '../../../widgets/session/SessionProvider';
import css from './AllUploads.module.css';

/**
 * The uploads of every room: one that was started elsewhere can still be watched and cancelled. Where there is no
 * composer to hold it, it stands alone at the bottom of the pane.
 */
export function AllUploads({ isAlone = false }: { isAlone?: boolean }) {
  const isIdle = useStore(useSession().uploads, (uploads) => !uploads.some(({ batch }) => batch));
  if (isIdle) return null;

  return (
    <div className={isAlone ? css.alone : css.uploads}>
      <UploadBar prefix="Загрузка: " cancelText="Отмена" renderProgress={renderProgress} />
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
