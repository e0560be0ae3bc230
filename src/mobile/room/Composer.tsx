/*
 * Builds the input area: reply or edit banner, staged files, emojis, the text field and the
 * buttons around it. What is being written lives in the conversation's composer store, and
 * submitting only tells that composer to go ahead, without handing over a text. Local state covers
 * just what is open: the emojis, their tab and the attach sheet. The button at the end follows
 * from the store: submit while there is something to send or an edit is on, else the two recorder
 * buttons. Emojis and the phone's keyboard take turns, so many paths here close the emojis.
 */
import { ArrowUp, Check, Mic, Paperclip, Smile, Video } from 'lucide-react';
import { type FormEvent, memo, useEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import type { Conversation } from '../../chat/conversation';
import { JumpButton } from '../../chat/ui/bars/JumpButton';
import { PollDialog, RecorderDialog, useEmojiGrid } from '../../chat/ui/composer/dialogs';
import { EmojiAndStickers, type PickerTab } from '../../chat/ui/composer/EmojiAndStickers';
import { ReplyOrEditBanner } from '../../chat/ui/composer/ReplyOrEditBanner';
import { StagedFiles, type StagedFilesLook } from '../../chat/ui/composer/StagedFiles';
import { UnsentNotes } from '../../chat/ui/composer/UnsentNotes';
import { keepFocus } from '../../chat/ui/composer/useComposerField';
import { useFieldFocus } from '../../chat/ui/composer/useFieldFocus';
import { haptic } from '../../core/native/haptic';
import { formatSize } from '../../widgets/format/size';
import { classes } from '../../widgets/kit/classes';
import { useJustReplaced } from '../../widgets/kit/doubleTap';
import { IconButton } from '../../widgets/kit/IconButton';
import type { NoteMode } from '../../widgets/messages/recorder/recordedNote';
import { useDismissal } from '../../widgets/overlays/useDismissal';
import { useEscapeHandler } from '../../widgets/overlays/useEscapeHandler';
import { useFrame, useNavigation } from '../frame';
import { AttachSheet } from './AttachSheet';
import css from './Composer.module.css';
import { ComposerField } from './ComposerField';

/**
 * Kept outside the component, so `StagedFiles` gets the same object on every render. `satisfies`
 * checks the shape and still keeps the literal types.
 */
const TRAY = {
  direction: 'column',
  buttonSize: 'regular',
  formatSize,
  editPhotoMarker: 'data-qel-stage-edit-photo',
} satisfies StagedFilesLook;

interface ComposerProps {
  conversation: Conversation;
  isDirect: boolean;
}

/**
 * Wrapped in `memo` because the screen renders for reasons of its own, such as an opened menu,
 * while both props stay the same.
 */
export const Composer = memo(function Composer({ conversation, isDirect }: ComposerProps) {
  const { composer, transfers, dialogs, follow } = conversation;
  // Each selector picks one value. A change in the store that leaves all of these as they were
  // doesn't render the composer.
  const edited = useStore(composer.store, (state) => state.edited);
  const isAnswering = useStore(composer.store, ({ replyTo }) => replyTo !== null);
  const isSaving = useStore(composer.store, (state) => state.isSaving);
  const filesToSend = useStore(composer.store, (state) => state.filesToSend);
  const canSubmit = useStore(composer.store, (state) => state.canSubmit);
  const isSearching = useStore(conversation.search.store, ({ isOpen }) => isOpen);
  const [hasEmojis, setEmojis] = useState(false);
  const [pickerTab, setPickerTab] = useState<PickerTab>('emoji');
  const frame = useFrame();
  const isUnderCall = useNavigation((state) => state.callShown);
  const [isAttaching, setAttaching] = useState(false);
  // An edit keeps the submit button in place even when `canSubmit` is false; it is then shown
  // disabled. Without an edit, the same false brings back the recorder buttons.
  const hasSubmit = edited !== null || canSubmit;
  // The recorder buttons appear right where the submit button was. The second tap of a double tap
  // on it would start a recording, so `opens` ignores taps while this is true.
  const isSubmitJustGone = useJustReplaced(hasSubmit);
  const area = useRef<HTMLFormElement>(null);
  useFieldFocus(area);
  const closeEmojis = () => setEmojis(false);
  // The picker is drawn by this result and not by `hasEmojis`, so nothing shows until there is a
  // grid to put into it.
  const EmojiGrid = useEmojiGrid(hasEmojis, closeEmojis);
  useDismissal(hasEmojis, closeEmojis);
  // An edit and a reply can be active together, because a swipe on a message sets a reply with
  // `keepsEdit`. That is why each has its own Escape handler and its own condition.
  useEscapeHandler(edited !== null, composer.cancelEdit);
  useEscapeHandler(isAnswering, () => composer.setReply(null));
  // Set during the render on purpose: React starts the component over before it draws the
  // children, so the emojis never show beside an edit. The check of `hasEmojis` ends this after
  // one extra pass.
  if (edited && hasEmojis) closeEmojis();
  // Its field brings up the keyboard. With the emojis beside it, no room would be left for what was found.
  useEffect(() => {
    if (isSearching) setEmojis(false);
  }, [isSearching]);

  // Without `preventDefault` the browser would submit the form itself and load the page anew.
  const submit = (event: FormEvent) => {
    event.preventDefault();
    haptic();
    closeEmojis();
    composer.submitComposer();
  };

  // Props for one recorder button. It gets `aria-disabled` and not `disabled`, so it can hold the
  // focus and still receives the tap, which the handler then drops.
  const opens = (mode: NoteMode) => ({
    'aria-disabled': isSubmitJustGone,
    onClick: () => isSubmitJustGone || dialogs.openRecorder(mode),
  });

  // With 3 staged files the label reads "Отправить (3)", with 0 the plain text. An edit takes
  // precedence over both.
  const sendLabel = filesToSend > 0 ? `Отправить (${filesToSend})` : 'Отправить сообщение';
  const submitLabel = edited ? 'Сохранить изменения' : sendLabel;

  // During an edit the attach and emoji buttons are gone, which leaves the field and the submit
  // button. That button is also disabled while a save is running, so the same edit can't be
  // submitted twice from it. The `|| undefined` drops the data attribute altogether when no files
  // are staged.
  return (
    <form ref={area} className={classes(css.composer, (edited || isAnswering) && css.answering)} onSubmit={submit}>
      <JumpButton follow={follow} tooltip="Вниз" />
      <div className={css.island}>
        <StagedFiles conversation={conversation} look={TRAY} />
        <UnsentNotes transfers={transfers} />
        <ReplyOrEditBanner composer={composer} />
        {EmojiGrid && (
          <div className={css.emojis}>
            <EmojiAndStickers
              compact
              EmojiGrid={EmojiGrid}
              transfers={transfers}
              tab={pickerTab}
              onTabChange={setPickerTab}
              onSelectEmoji={composer.insertEmoji}
              onOpenStudio={() => frame.go({ kind: 'openMiniApp', app: 'stickers' })}
              onClose={closeEmojis}
            />
          </div>
        )}
        <div className={css.row}>
          {!edited && (
            <>
              <IconButton icon={Paperclip} label="Прикрепить фото, файл или опрос" onClick={() => setAttaching(true)} />
              <IconButton
                icon={Smile}
                label="Смайлики и стикеры"
                pressed={hasEmojis}
                onClick={() => {
                  haptic();
                  setEmojis(!hasEmojis);
                }}
              />
            </>
          )}
          <ComposerField conversation={conversation} hasKeyboard={!hasEmojis} onWantKeyboard={closeEmojis} />
          {hasSubmit ? (
            <IconButton
              type="submit"
              look="main"
              icon={edited ? Check : ArrowUp}
              label={submitLabel}
              title={edited ? 'Сохранить' : 'Отправить'}
              disabled={!canSubmit || isSaving}
              data-qel-stage-send={filesToSend > 0 || undefined}
              onPointerDown={keepFocus}
            />
          ) : (
            <>
              <IconButton icon={Video} label="Записать видео-кружочек" {...opens('video_note')} />
              <IconButton icon={Mic} label="Записать голосовое сообщение" {...opens('voice')} />
            </>
          )}
        </div>
      </div>
      <AttachSheet
        open={isAttaching}
        onClose={() => setAttaching(false)}
        conversation={conversation}
        hasPolls={!isDirect}
      />
      <PollDialog conversation={conversation} />
      {/* It would record the call. The note waits. */}
      {!isUnderCall && <RecorderDialog conversation={conversation} />}
    </form>
  );
});
