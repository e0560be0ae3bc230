/*
 * Draws a strip above the composer's field for the message being edited and one for the message
 * being answered. Both come from the composer's store, and the cancel buttons change that store,
 * which makes the strip disappear. The two are checked independently, so both would show if both
 * were set. `Line` is the shared frame; the cancel button is passed in as its child.
 */
import { type LucideIcon, Pencil, Reply, X } from 'lucide-react';
import type { ReactNode } from 'react';
import { useStore } from 'zustand';
import { excerpt } from '../../../core/tools/excerpt';
import { OneLine } from '../../../widgets/format/OneLine';
import { Icon } from '../../../widgets/kit/Icon';
import { IconButton } from '../../../widgets/kit/IconButton';
import { nameSender } from '../../../widgets/messages/forward/describe';
import { describeQuoted } from '../../quote';
import type { Composer } from '../../writing/composer';
import css from './ReplyOrEditBanner.module.css';
import { keepFocus } from './useComposerField';

interface ReplyOrEditBannerProps {
  composer: Composer;
  /** The tooltip and the `data-qel-` mark of the button that cancels an edit. */
  cancelEditAttributes?: { title?: string; [mark: `data-qel-${string}`]: string };
}

/** Names the message that is being edited or answered. */
export function ReplyOrEditBanner({ composer, cancelEditAttributes }: ReplyOrEditBannerProps) {
  // Two narrow selectors instead of the whole state: the store also holds the text being typed,
  // and a change of that alone doesn't render the banner again.
  const replyTo = useStore(composer.store, (state) => state.replyTo);
  const edited = useStore(composer.store, (state) => state.edited);

  // The caller's attributes are spread before the fixed props, so they can add a title and a mark
  // but can't replace the icon, the label or the handlers. A message without text shows its file
  // name, or a fixed word if it has none either.
  return (
    <>
      {edited && (
        <Line
          icon={Pencil}
          title="Редактирование сообщения"
          text={edited.text || edited.fileName || 'Фотография'}
          isFileName={!edited.text}
          data-qel-edit-banner="true"
        >
          <IconButton
            {...cancelEditAttributes}
            icon={X}
            label="Отменить редактирование"
            onPointerDown={keepFocus}
            onClick={composer.cancelEdit}
          />
        </Line>
      )}
      {replyTo && (
        <Line
          icon={Reply}
          title={`Ответ для ${nameSender(replyTo)}`}
          text={describeQuoted(replyTo)}
          isFileName={!replyTo.text}
        >
          <IconButton
            icon={X}
            label="Отменить ответ"
            onPointerDown={keepFocus}
            onClick={() => composer.setReply(null)}
          />
        </Line>
      )}
    </>
  );
}

interface LineProps {
  icon: LucideIcon;
  title: string;
  text: string;
  /**
   * True whenever the message has no text, so also when `text` is a fallback word and not a real
   * file name.
   */
  isFileName: boolean;
  /** The cancel button. */
  children: ReactNode;
  'data-qel-edit-banner'?: string;
}

/**
 * What is left in `attributes` after the named props goes onto the outer element. That is how the
 * edit strip gets its mark; the reply strip passes none.
 */
function Line({ icon, title, text, isFileName, children, ...attributes }: LineProps) {
  return (
    <div {...attributes} className={css.line}>
      <Icon of={icon} size={20} />
      <div>
        <b className="qel-one-line">{excerpt(title)}</b>
        <p className="qel-one-line">
          <OneLine text={text} isFileName={isFileName} />
        </p>
      </div>
      {children}
    </div>
  );
}
