/*
 * Renders the desktop message composer: uploads, staged files, unsent notes and the reply or edit
 * banner stacked above a form with the text field and its buttons. The draft, the edit and the
 * file count live in the conversation's composer store, and only the open state of the emoji
 * popover is local. Button presses and the form's submit go to the conversation's composer and
 * dialogs, which change that store, and the selectors here bring the result back. Starting an edit
 * removes the attach, poll and recording buttons and turns the send button into a save button.
 */
import { ArrowUp, ChartNoAxesColumn, Check, Mic, Paperclip, Smile, Video } from 'lucide-react';
import { type FormEvent, memo, useRef, useState } from 'react';
import { useStore } from 'zustand';
import type { Conversation } from '../../../chat/conversation';
import { PollDialog, RecorderDialog } from '../../../chat/ui/composer/dialogs';
import { FileChooser } from '../../../chat/ui/composer/FileChooser';
import { ReplyOrEditBanner } from '../../../chat/ui/composer/ReplyOrEditBanner';
import { StagedFiles, type StagedFilesLook } from '../../../chat/ui/composer/StagedFiles';
import { UnsentNotes } from '../../../chat/ui/composer/UnsentNotes';
import { useComposerField } from '../../../chat/ui/composer/useComposerField';
import { useFieldFocus } from '../../../chat/ui/composer/useFieldFocus';
import { formatFileSize } from '../../../widgets/format/size';
import { IconButton } from '../../../widgets/kit/IconButton';
import { useEscapeHandler } from '../../../widgets/overlays/useEscapeHandler';
import { useSessionState } from '../../../widgets/session/SessionProvider';
import { AllUploads } from './AllUploads';
import css from './Composer.module.css';
import { EmojiPopover } from './EmojiPopover';

/**
 * Kept outside the component, so that StagedFiles gets the same object on each render. `satisfies`
 * checks the shape but keeps the literal types of the values.
 */
const TRAY = {
  direction: 'row',
  buttonSize: 'small',
  formatSize: formatFileSize,
  editPhotoMarker: 'data-qel-edit-pending-photo',
} satisfies StagedFilesLook;

/**
 * Extra attributes for the banner's cancel button. The title promises Esc, which works through the
 * escape handler registered in Composer.
 */
const CANCEL_EDIT = { title: 'Отменить редактирование (Esc)', 'data-qel-cancel-edit-btn': 'true' };

interface ComposerProps {
  conversation: Conversation;
  /**
   * Decides only about the button: PollDialog is mounted either way, and the button is hidden
   * during an edit too.
   */
  hasPolls: boolean;
}

/**
 * `memo` skips renders that come from the parent while both props stay the same. The store
 * subscriptions inside still cause their own.
 */
export const Composer = memo(function Composer({ conversation, hasPolls }: ComposerProps) {
  const { composer, transfers, dialogs } = conversation;
  // The selectors reduce the store to booleans, so a render follows only when an answer flips:
  // going from 2 staged files to 3 changes nothing here, going from 1 to 0 does.
  const isEditing = useStore(composer.store, (state) => state.edited !== null);
  const hasFiles = useStore(composer.store, (state) => state.filesToSend > 0);
  const canSubmit = useStore(composer.store, (state) => state.canSubmit);
  // Changes only the tooltip of the attach button. It is undefined while there is no user, which
  // gives the ordinary text.
  const isDev = useSessionState((state) => state.user?.isDev);
  const [hasEmojis, setEmojis] = useState(false);
  // Spans the popover and the form but not the two dialogs below. useFieldFocus looks for the
  // textarea in it and watches it for removed controls, so a control placed outside would lose
  // that help.
  const area = useRef<HTMLDivElement>(null);
  const chooser = useRef<HTMLInputElement>(null);
  const emojiButton = useRef<HTMLButtonElement>(null);
  // Called once files are chosen. The hook also acts by itself: when an edit starts and the
  // focused attach button vanishes, the field gets the focus.
  const focusField = useFieldFocus(area);
  // The chat stays mounted under the call view, where Escape must not discard an edit that nobody sees.
  useEscapeHandler(
    isEditing,
    () => area.current?.checkVisibility({ visibilityProperty: true }) && composer.cancelEdit(),
  );

  // Does nothing visible when the popover is already closed, so the handlers below can call it
  // without checking.
  const closeEmojis = () => setEmojis(false);
  // Closing removes the popover together with its focused button. If the focus then falls back to
  // the page body, useFieldFocus moves it to the field, and typing can go on.
  const insertEmoji = (emoji: string) => {
    closeEmojis();
    composer.insertEmoji(emoji);
  };
  // Without `preventDefault` the browser would submit the form itself and load a page. The same
  // handler serves new messages and edits: the composer knows from its store which one it has.
  const submit = (event: FormEvent) => {
    event.preventDefault();
    closeEmojis();
    composer.submitComposer();
  };

  // Used only outside an edit, where the button has a label for saving instead.
  const sendLabel = hasFiles ? 'Отправить' : 'Отправить сообщение';

  // The send button is disabled only for a new message that can't be submitted. The dialogs stand
  // outside the column, so removals inside them don't trigger the focus rule of the field.
  return (
    <div className={css.composer}>
      <div ref={area} className={css.column}>
        {hasEmojis && (
          <EmojiPopover opener={emojiButton} transfers={transfers} onSelect={insertEmoji} onClose={closeEmojis} />
        )}
        <div className={css.island}>
          <AllUploads />
          <StagedFiles conversation={conversation} look={TRAY} />
          <UnsentNotes transfers={transfers} />
          <ReplyOrEditBanner composer={composer} cancelEditAttributes={CANCEL_EDIT} />
          <form className={css.row} onSubmit={submit}>
            <FileChooser ref={chooser} transfers={transfers} onChosen={focusField} />
            {!isEditing && (
              <IconButton
                icon={Paperclip}
                label="Прикрепить файл"
                title={
                  isDev
                    ? 'Отправить фото, видео или любой файл без ограничений (DEV)'
                    : 'Отправить фото, видео или файл'
                }
                onClick={() => chooser.current?.click()}
              />
            )}
            {!isEditing && hasPolls && (
              <IconButton icon={ChartNoAxesColumn} label="Создать опрос" onClick={dialogs.openPoll} />
            )}
            <IconButton
              ref={emojiButton}
              icon={Smile}
              label="Смайлики и стикеры"
              title="Смайлики"
              pressed={hasEmojis}
              onClick={() => setEmojis(!hasEmojis)}
            />
            <Field conversation={conversation} placeholder={isEditing ? 'Редактировать...' : 'Сообщение...'} />
            {!isEditing && (
              <>
                <IconButton
                  icon={Mic}
                  label="Записать голосовое сообщение"
                  onClick={() => dialogs.openRecorder('voice')}
                />
                <IconButton
                  icon={Video}
                  label="Записать видеосообщение в кружочке"
                  onClick={() => dialogs.openRecorder('video_note')}
                />
              </>
            )}
            <IconButton
              type="submit"
              look="main"
              className={css.send}
              icon={isEditing ? Check : ArrowUp}
              label={isEditing ? 'Сохранить изменения' : sendLabel}
              title={isEditing ? 'Сохранить изменения (Enter)' : 'Отправить (Enter)'}
              // An emptied edit can be submitted: the notice then says why it is refused.
              disabled={!isEditing && !canSubmit}
            />
          </form>
        </div>
      </div>
      <PollDialog conversation={conversation} />
      <RecorderDialog conversation={conversation} />
    </div>
  );
});

/** A component of its own, so that typing doesn't render the buttons beside it. */
function Field({ conversation, placeholder }: { conversation: Conversation; placeholder: string }) {
  // Subscribes to the field's state here and not in Composer. The class name follows the spread,
  // so it wins over one that the hook might return.
  const field = useComposerField(conversation, placeholder);
  return <textarea {...field} className={css.field} />;
}
