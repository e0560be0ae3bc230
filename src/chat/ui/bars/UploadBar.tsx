/*
 * Lists uploads as banners and draws nothing while there are none. The session's upload store is
 * the source: a change in it renders the bar again, and `uploadLines` turns the state into rows of
 * id, label, progress and cancel function. The bar keeps no state of its own. The wording comes
 * from the layout through `prefix`, `renderProgress` and `cancelText`, and cancelling goes
 * straight to the function that came with the row.
 */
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
import { useSession, useSessionState } from '../../../widgets/session/SessionProvider';
import { uploadLines } from '../../writing/uploadLines';
import { useChat } from '../useChat';
import banner from './Banner.module.css';
import css from './UploadBar.module.css';

const CANCEL = 'Отменить загрузку';

interface UploadBarProps {
  /** Without it, those of all rooms show. */
  roomId?: string;
  /** Stands before each upload's label. */
  prefix?: string;
  /** The bytes and the percent, as the layout words them. */
  renderProgress: (progress: UploadProgress) => ReactNode;
  /** Without it the cancel button is only a cross. */
  cancelText?: string;
}

/** Running and waiting uploads, each with its progress and a cancel button. */
export function UploadBar({ roomId, prefix = '', renderProgress, cancelText }: UploadBarProps) {
  const session = useSession();
  const { getPolicy } = useChat();
  // Without a signed-in user this is false, so the labels fall back to what a non-developer gets.
  const isDev = useSessionState(({ user }) => user?.isDev ?? false);
  const lines = uploadLines(useStore(session.uploads), { roomId, isDev, describe: getPolicy().texts.upload });
  // Must stay below the hooks above, which have to run in the same order on every render, also
  // when the list is empty.
  if (lines.length === 0) return null;

  // Both forms of the cancel button go through here, so they give the same feedback.
  const cancelLine = (cancel: () => void) => {
    haptic();
    cancel();
  };

  return (
    <ul className={css.uploads}>
      {lines.map(({ id, label, progress, cancel }) => (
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
            <Button look="plain" size="small" icon={X} title={CANCEL} onClick={() => cancelLine(cancel)}>
              {cancelText}
            </Button>
          ) : (
            <IconButton icon={X} label={CANCEL} onClick={() => cancelLine(cancel)} />
          )}
        </li>
      ))}
    </ul>
  );
}
