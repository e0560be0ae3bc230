import { type LucideIcon, Pencil, Reply, X } from 'lucide-react';
import { useStore } from 'zustand';
import { excerpt } from '../../../core/excerpt';
import { OneLine } from '../../../widgets/format/OneLine';
import { nameSender } from '../../../widgets/forward/describe';
import { Icon } from '../../../widgets/kit/Icon';
import { IconButton } from '../../../widgets/kit/IconButton';
import { describeQuoted } from '../../quote';
import type { Composer } from '../../writing/composer';
import css from './ReplyOrEditBanner.module.css';

/** Which message the typed words belong to. */
export function ComposerContext({ composer }: { composer: Composer }) {
  const replyTo = useStore(composer.store, (state) => state.replyTo);
  const edited = useStore(composer.store, (state) => state.edited);

  return (
    <>
      {edited && (
        <Line
          icon={Pencil}
          title="Редактирование сообщения"
          text={edited.text || edited.fileName || 'Фотография'}
          cancelLabel="Отменить редактирование"
          onCancel={composer.cancelEdit}
          data-qel-edit-banner="true"
        />
      )}
      {replyTo && (
        <Line
          icon={Reply}
          title={`Ответ для ${nameSender(replyTo)}`}
          text={describeQuoted(replyTo)}
          cancelLabel="Отменить ответ"
          onCancel={composer.cancelReply}
        />
      )}
    </>
  );
}

interface LineProps {
  icon: LucideIcon;
  title: string;
  text: string;
  cancelLabel: string;
  onCancel: () => void;
  'data-qel-edit-banner'?: string;
}

function Line({ icon, title, text, cancelLabel, onCancel, ...attributes }: LineProps) {
  return (
    <div {...attributes} className={css.line}>
      <Icon of={icon} size={20} />
      <div>
        <b>{excerpt(title)}</b>
        <p>
          <OneLine text={text} />
        </p>
      </div>
      <IconButton icon={X} label={cancelLabel} onClick={onCancel} />
    </div>
  );
}
