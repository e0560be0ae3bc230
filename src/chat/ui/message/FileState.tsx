import { RefreshCw, TriangleAlert } from 'lucide-react';
import { Button } from '../../../widgets/kit/Button';
import { Sign } from '../../../widgets/kit/Sign';
import { Spinner } from '../../../widgets/kit/Spinner';
import { useSessionState } from '../../../widgets/session/SessionProvider';
import type { AttachmentView } from '../useAttachment';
import css from './FileState.module.css';

/** Stands in the place of a file that is on its way or didn't come. */
export function FileState({ file }: { file: AttachmentView }) {
  const isDev = useSessionState(({ user }) => user?.isDev);

  if (file.phase === 'failed') {
    return (
      <div role="alert" className={css.failure}>
        <span>
          <Sign text="⚠️ " icon={TriangleAlert} />
          {isDev ? 'Ошибка расшифровки файла' : 'Не удалось загрузить файл'}
        </span>
        <Button size="small" icon={RefreshCw} className={css.again} onClick={file.retry}>
          Повторить
        </Button>
      </div>
    );
  }
  return (
    <div className={css.waiting}>
      <Spinner tone="text" />
      <span>{describeLoading(file.phase === 'loading' ? file.percent : 0, isDev)}</span>
    </div>
  );
}

export function describeLoading(percent: number, isDev: boolean | undefined): string {
  const text = isDev ? 'Расшифровка медиа...' : 'Загрузка медиа...';
  const rounded = Math.round(percent);
  return rounded > 0 && rounded < 100 ? `${text} ${rounded}%` : text;
}
