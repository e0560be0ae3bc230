/*
 * Draws a file as a single button with its icon, name, hint and a sign at the end. A percent alone
 * switches on the loading look, which is the busy state, the spinner instead of the download icon,
 * and the progress bar.
 */
import { Download, type LucideIcon } from 'lucide-react';
import type { Message } from '../../../../protocol/records';
import { classes } from '../../../widgets/kit/classes';
import { Icon } from '../../../widgets/kit/Icon';
import { ProgressBar } from '../../../widgets/kit/ProgressBar';
import { Spinner } from '../../../widgets/kit/Spinner';
import { attachmentKind } from '../../attachmentKind';
import { useMessagePolicy } from '../useChat';
import css from './FileCard.module.css';
import { HighlightedFileName } from './MessageText';

interface FileCardProps {
  icon: LucideIcon;
  message: Message;
  /**
   * Finished text from the caller: FileBody puts the size or the loading progress here.
   */
  hint: string;
  /** The search query, to be marked in the name. */
  query?: string;
  /** It has to be loaded before it can be shown. */
  isOffer?: boolean;
  /** While it loads. */
  percent?: number;
  /** Without it the card is disabled. */
  onClick?: () => void;
}

/**
 * Progress and clicks are independent. FileBody passes a handler during loading too, so the card
 * stays enabled next to its spinner.
 */
export function FileCard({ icon, message, hint, query = '', isOffer, percent, onClick }: FileCardProps) {
  // Names a file by its kind when the message has no name or an empty one.
  const { unnamedFile } = useMessagePolicy();
  return (
    <button
      type="button"
      className={classes(css.card, isOffer && css.offer)}
      aria-busy={percent !== undefined}
      disabled={!onClick}
      onClick={onClick}
    >
      <span className={css.kind}>
        <Icon of={icon} size={20} />
      </span>
      <span className={css.name}>
        <HighlightedFileName name={message.fileName || unnamedFile(attachmentKind(message))} query={query} />
      </span>
      <span className={css.hint}>{hint}</span>
      <span className={css.sign}>
        {percent === undefined ? <Icon of={Download} size={20} /> : <Spinner tone="text" />}
      </span>
      {percent !== undefined && (
        <span className={css.progress}>
          <ProgressBar percent={percent} label="Загрузка" />
        </span>
      )}
    </button>
  );
}
