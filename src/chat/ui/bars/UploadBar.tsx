import { Upload, X } from 'lucide-react';
import type { ReactNode } from 'react';
import { useStore } from 'zustand';
import { haptic } from '../../../core/native/haptic';
import type { UploadProgress } from '../../../core/transfer/transfer';
import { OneLine } from '../../../widgets/format/OneLine';
import { Button } from '../../../widgets/kit/Button';
import { Icon } from '../../../widgets/kit/Icon';
import { IconButton } from '../../../widgets/kit/IconButton';
import { ProgressBar } from '../../../widgets/kit/ProgressBar';
import type { Uploads } from '../../writing/transferQueue';
import banner from './Banner.module.css';
import css from './UploadBar.module.css';

const CANCEL = 'Отменить загрузку';

interface UploadBarProps {
  uploads: Uploads;
  /** Stands before each upload's label. */
  prefix?: string;
  /** The bytes and the percent, as the layout words them. */
  renderProgress: (progress: UploadProgress) => ReactNode;
  /** Without it the cancel button is only a cross. */
  cancelText?: string;
}

/** Running and waiting uploads, each with its progress and a cancel button. */
export function UploadBar({ uploads, prefix = '', renderProgress, cancelText }: UploadBarProps) {
  const transfers = useStore(uploads.store);
  if (transfers.length === 0) return null;

  const cancel = (id: string) => {
    haptic();
    uploads.cancel(id);
  };

  return (
    <ul className={css.uploads}>
      {transfers.map(({ id, label, progress }) => (
        <li key={id} className={banner.banner}>
          <Icon of={Upload} size={20} />
          <div className={css.upload}>
            <b>
              <OneLine isFileName text={prefix + label} />
            </b>
            <span>{renderProgress(progress)}</span>
            <ProgressBar percent={progress.percent} label={label} />
          </div>
          {cancelText ? (
            <Button look="plain" size="small" icon={X} title={CANCEL} onClick={() => cancel(id)}>
              {cancelText}
            </Button>
          ) : (
            <IconButton icon={X} label={CANCEL} onClick={() => cancel(id)} />
          )}
        </li>
      ))}
    </ul>
  );
}
