/*
 * Turns the phase of an attachment into one of three views: a spinner with its percent, a line for
 * a locked file, or an alert with the reason and a retry button. The wording comes from the
 * layout's policy.
 */
import { RefreshCw, TriangleAlert } from 'lucide-react';
import { PLACEHOLDERS } from '../../../../protocol/crypto/texts';
import type { Message } from '../../../../protocol/records';
import { excerpt } from '../../../core/tools/excerpt';
import { Button } from '../../../widgets/kit/Button';
import { EmojiIcon } from '../../../widgets/kit/EmojiIcon';
import { Spinner } from '../../../widgets/kit/Spinner';
import { useSessionState } from '../../../widgets/session/SessionProvider';
import type { AttachmentView } from '../useAttachment';
import { useMessagePolicy } from '../useChat';
import css from './FileState.module.css';

/** The placeholder of a file that is loading or has failed to load. */
export function FileState({ message, file }: { message: Message; file: AttachmentView }) {
  const policy = useMessagePolicy();
  const isDev = useSessionState(({ user }) => user?.isDev ?? false);

  if (file.phase !== 'failed') {
    // Every phase except failed ends up here, and one without progress of its own counts as 0.
    const percent = file.phase === 'loading' ? Math.round(file.percent) : 0;
    return (
      <div className={css.loading}>
        <Spinner tone="text" />
        <span>{policy.loadingInBackground(percent, isDev)}</span>
      </div>
    );
  }
  // The locked line offers no retry. A policy without that text falls through to the ordinary
  // failure with its button.
  if (policy.lockedFile && message.fileName === PLACEHOLDERS.fileName) {
    return <div className={css.failure}>{policy.lockedFile}</div>;
  }
  // The alert role makes screen readers announce the failure. An empty reason gives way to the
  // policy's text.
  return (
    <div role="alert" className={css.failure}>
      <span>
        <EmojiIcon text="⚠️ " icon={TriangleAlert} />
        {file.reason ? excerpt(file.reason) : policy.loadFailed(isDev)}
      </span>
      <Button size="small" icon={RefreshCw} className={css.retry} onClick={file.retry}>
        Повторить
      </Button>
    </div>
  );
}
