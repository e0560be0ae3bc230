/*
 * Lets the person edit a picture and its caption, then exports the result and hands both to
 * `onConfirm`. `PhotoEditorModal` decides when an editor has to start afresh, and `OpenEditor` is
 * one such editor. The stage and the tools share the snapshot from `usePhotoEditor`: a finished
 * step goes through `edit`, one still under way through `change` until `release`. Sending runs
 * `confirm` inside `attempt`, while closing goes through `leaveBy`, which may ask first.
 */
import { ImageOff, Redo2, Undo2, X } from 'lucide-react';
import { useRef, useState } from 'react';
import { Failure } from '../../core/failure';
import { Segments } from '../fields/Segments';
import { Button } from '../kit/Button';
import { ErrorLine } from '../kit/ErrorLine';
import { IconButton } from '../kit/IconButton';
import { Notice } from '../kit/Notice';
import { Spinner } from '../kit/Spinner';
import { useAction } from '../notices/useAction';
import type { Kept } from '../overlays/keptState';
import { Overlay } from '../panels/Overlay';
import { useDiscardQuestion } from '../panels/useDiscardQuestion';
import { CaptionRow } from './CaptionRow';
import { CropTools } from './CropTools';
import { DrawTools } from './DrawTools';
import type { PhotoWork } from './editHistory';
import { exportEditedPhoto } from './exportPhoto';
import { FilterTools } from './FilterTools';
import css from './PhotoEditorModal.module.css';
import { PhotoStage } from './PhotoStage';
import { DEFAULT_SNAPSHOT, isSameEdit } from './snapshot';
import { usePhotoEditor } from './usePhotoEditor';
import type { Brush, EditorTab } from './usePhotoGestures';
import { useUndoKeys } from './useUndoKeys';

const NOT_SAVED = 'Не удалось сохранить изменения. Фото не отправлено, попробуйте ещё раз.';

const TABS = [
  { value: 'crop', label: 'Обрезка' },
  { value: 'draw', label: 'Кисть / Замазать' },
  { value: 'filters', label: 'Фильтры' },
] as const;

/**
 * The size is a fraction, as in the slider of `DrawTools`, and has to lie within its range of 0.01
 * to 0.08.
 */
const FIRST_BRUSH: Brush = { tool: 'brush', color: '#ef4444', size: 0.025 };

interface OpenEditorProps {
  file: File;
  initialCaption: string;
  /** For whoever wants the changes back that were interrupted by another screen. */
  kept?: Kept<PhotoWork>;
  onCancel: () => void;
  /** Gets a new picture file of at most 2048 px, and the trimmed caption. */
  onConfirm: (file: File, caption: string) => void;
}

interface PhotoEditorModalProps extends Omit<OpenEditorProps, 'file'> {
  /** The editor is open while there is one. */
  file: File | null;
}

/** Prepares a still picture before it is sent: crop, turn, draw, hide, filter, caption. */
export function PhotoEditorModal({ file, initialCaption, ...actions }: PhotoEditorModalProps) {
  const [opened, setOpened] = useState({ file, initialCaption, count: 0 });
  // State is set during rendering, so React starts over before it draws a child with old state.
  // The new values are stored along with the count, which makes the next comparison equal and ends
  // the loop.
  if (opened.file !== file || opened.initialCaption !== initialCaption) {
    setOpened({ file, initialCaption, count: opened.count + 1 });
  }
  // The count is the key, so a new file or starting caption mounts a new editor with no history
  // from the last one. Closing and reopening the same file also counts: 0 with the file, 1 with
  // null, 2 with the file again.
  return file && <OpenEditor key={opened.count} file={file} initialCaption={initialCaption} {...actions} />;
}

function OpenEditor({ file, initialCaption, kept, onCancel, onConfirm }: OpenEditorProps) {
  // Also tells `confirm` whether the editor is still there, as React empties the ref on
  // unmounting.
  const panel = useRef<HTMLDivElement>(null);
  const [tab, setTab] = useState<EditorTab>('crop');
  // Held here and not in `DrawTools`, which is unmounted with its tab: the chosen brush is still
  // there when the person comes back.
  const [brush, setBrush] = useState(FIRST_BRUSH);
  const { busy: isBusy, error, attempt } = useAction('inline');
  const editor = usePhotoEditor(file, initialCaption, kept);
  const { snapshot, caption, edit, change, release } = editor;
  // `editor.picture` has three states: null while the file is opening, `unreadable`, or the
  // picture. Tools, stage and sending need only the last, so the other two become null here. The
  // spinner and the notice below still read the original value.
  const picture = editor.picture === 'unreadable' ? null : editor.picture;
  const isUntouched = isSameEdit(snapshot, DEFAULT_SNAPSHOT);
  // A changed caption is work to lose just like a changed picture. It is compared untrimmed, so
  // even an added space leads to the question.
  const { leaveBy, isAsking, question } = useDiscardQuestion(!isUntouched || caption !== initialCaption);
  const close = () => leaveBy(onCancel);
  useUndoKeys(editor, isBusy || isAsking);

  const confirm = async () => {
    // Enter in the caption field calls `send` even while the button is disabled, so a missing
    // picture has to be caught here.
    if (!picture) return;
    // What was hidden must stay hidden: only a photo without any change may go out as it was picked.
    const asPicked = isUntouched ? file : null;
    // A failed export yields the picked file if the picture is untouched, and null if it was
    // edited. A changed caption doesn't matter here, as it is sent separately.
    const edited = await exportEditedPhoto(picture, snapshot, file).catch(() => asPicked);
    // The close button works during saving too, so the export may finish after the editor is gone.
    // Nothing must be sent then, and no failure raised, which is why this comes before both.
    if (!panel.current) return; // closed meanwhile
    // Throwing leaves `onConfirm` uncalled, so the editor stays open with its edits for another
    // try.
    if (!edited) throw new Failure(NOT_SAVED);
    onConfirm(edited, caption.trim());
  };
  // `attempt` gives the `isBusy` and `error` used below. `void` marks that nobody waits for its
  // promise.
  const send = () => void attempt(confirm, NOT_SAVED);

  // A tap beside the editor is ignored, since a stroke or crop drag can easily end there, while
  // other ways of closing go to `close`. The stage and the tools are `inert` while saving, so the
  // snapshot being exported can't be changed through them. The caption row lies outside both and
  // gets `isBusy` itself.
  return (
    <Overlay layer="sheet" className={css.ground} onClose={(by) => by !== 'tap' && close()}>
      <div
        ref={panel}
        role="dialog"
        aria-modal="true"
        aria-label="Редактор фото"
        tabIndex={-1}
        className={css.editor}
        data-qel-photo-editor="true"
      >
        <header className={css.head}>
          <h2>Редактор фото</h2>
          <IconButton icon={Undo2} label="Отменить" disabled={!editor.canUndo || isBusy} onClick={editor.undo} />
          <IconButton icon={Redo2} label="Повторить" disabled={!editor.canRedo || isBusy} onClick={editor.redo} />
          <Button
            look="plain"
            className={css.reset}
            disabled={isUntouched || isBusy}
            onClick={() => edit(DEFAULT_SNAPSHOT)}
          >
            Сброс
          </Button>
          <IconButton icon={X} label="Закрыть" onClick={close} />
        </header>

        <div className={css.stage} inert={isBusy}>
          {picture && (
            <PhotoStage
              picture={picture}
              snapshot={snapshot}
              tab={tab}
              brush={brush}
              onChange={change}
              onRelease={release}
            />
          )}
          {editor.picture === null && <Spinner size={32} label="Фото открывается" />}
          {editor.picture === 'unreadable' && (
            <div role="alert">
              <Notice icon={ImageOff} title="Не удалось открыть фото">
                Файл повреждён или это не изображение.
              </Notice>
            </div>
          )}
          {error && <ErrorLine className={css.error}>{error}</ErrorLine>}
        </div>

        <div className={css.foot} inert={isBusy}>
          <Segments label="Что изменить" kind="tabs" segments={TABS} value={tab} onChange={setTab} fit="free" />
          <div className={css.tools}>
            {picture && tab === 'crop' && <CropTools picture={picture} snapshot={snapshot} onEdit={edit} />}
            {picture && tab === 'draw' && <DrawTools brush={brush} onChange={setBrush} />}
            {picture && tab === 'filters' && (
              <FilterTools picture={picture} snapshot={snapshot} onEdit={edit} onChange={change} onRelease={release} />
            )}
          </div>
        </div>

        <CaptionRow caption={caption} onChange={editor.setCaption} isBusy={isBusy} canSend={!!picture} onSend={send} />
      </div>
      {question}
    </Overlay>
  );
}
