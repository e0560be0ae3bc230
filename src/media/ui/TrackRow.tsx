import { FileAudio, Film } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import type { MediaKind } from '../../../protocol/media/links';
import { OneLine } from '../../widgets/format/OneLine';
import { Icon } from '../../widgets/kit/Icon';
import { Spinner } from '../../widgets/kit/Spinner';
import css from './TrackRow.module.css';

interface TrackRowProps extends Omit<ComponentProps<'li'>, 'className' | 'onSelect'> {
  kind: MediaKind;
  title: string;
  subtitle: string;
  isCurrent: boolean;
  /** The real title is still being looked up. */
  isResolving?: boolean;
  disabled?: boolean;
  /** A second line of the entry, over its whole width. */
  below?: ReactNode;
  onSelect: () => void;
}

/** One entry of a queue. Its children are its tools, which wait for the pointer or the keyboard. */
export function TrackRow({
  kind,
  title,
  subtitle,
  isCurrent,
  isResolving,
  disabled,
  below,
  onSelect,
  children,
  ...rest
}: TrackRowProps) {
  return (
    <li {...rest} className={css.track} aria-current={isCurrent || undefined}>
      <button type="button" className={css.main} disabled={disabled} onClick={onSelect}>
        <span className={css.kind}>
          <Icon of={kind === 'video' ? Film : FileAudio} size={16} />
        </span>
        <span className={css.names}>
          <b className="qel-one-line">
            <OneLine text={title} />
          </b>
          {subtitle && (
            <small dir="auto" className="qel-one-line">
              {subtitle}
            </small>
          )}
        </span>
        {isResolving && <Spinner size={16} />}
      </button>
      <div className={css.tools}>{children}</div>
      {below}
    </li>
  );
}
