import { Download, type LucideIcon } from 'lucide-react';
import type { Message } from '../../../../protocol/records';
import { OneLine } from '../../../widgets/format/OneLine';
import { classes } from '../../../widgets/kit/classes';
import { Icon } from '../../../widgets/kit/Icon';
import { ProgressBar } from '../../../widgets/kit/ProgressBar';
import { Spinner } from '../../../widgets/kit/Spinner';
import css from './FileCard.module.css';

interface FileCardProps {
  icon: LucideIcon;
  message: Message;
  hint: string;
  /** It has to be loaded before it can be shown. */
  isOffer?: boolean;
  /** While it loads. */
  percent?: number;
  /** Without it the card waits. */
  onClick?: () => void;
}

export function FileCard({ icon, message, hint, isOffer, percent, onClick }: FileCardProps) {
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
        <OneLine text={message.fileName || 'Файл'} />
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
