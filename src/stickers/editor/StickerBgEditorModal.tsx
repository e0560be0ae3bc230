/*
 * Shows the full-screen dialog in which a sticker's background is removed: header with undo and
 * redo, stage, tools, automatic cuts and the closing choices. The work itself lives in a
 * `BgEditor`, whose store the dialog reads through narrow selectors; the dialog adds the tool
 * settings and decides what is allowed at the moment. An effect opens the file and, on leaving,
 * either closes the editor or, if the caller keeps it, just ends the stroke. Two flags rule the
 * controls: `blocked` stops editing, `mustStay` stops leaving.
 */
import { CircleDashed, Redo2, RotateCcw, Scissors, Sparkles, Undo2, X } from 'lucide-react';
import { useEffect, useId, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { canRedo, canUndo } from '../../core/tools/undoHistory';
import { Button } from '../../widgets/kit/Button';
import { classes } from '../../widgets/kit/classes';
import { ErrorLine } from '../../widgets/kit/ErrorLine';
import { Icon } from '../../widgets/kit/Icon';
import { IconButton } from '../../widgets/kit/IconButton';
import { Tag } from '../../widgets/kit/Tag';
import { useMediaQuery } from '../../widgets/kit/useMediaQuery';
import type { Kept } from '../../widgets/overlays/keptState';
import { useLayoutLock } from '../../widgets/overlays/useLayoutLock';
import { Overlay } from '../../widgets/panels/Overlay';
import { SheetItem } from '../../widgets/panels/SheetItem';
import { useDiscardQuestion } from '../../widgets/panels/useDiscardQuestion';
import { useUndoKeys } from '../../widgets/photo/useUndoKeys';
import { type BgEditor, createBgEditor, hasEdits, type SaveSticker } from './bgEditor';
import { Stage } from './Stage';
import css from './StickerBgEditorModal.module.css';
import { ToolPanel } from './ToolPanel';
import { DEFAULT_SETTINGS, TOOL_HINTS } from './tools';

export interface StickerBgEditorModalProps {
  file: File;
  /** The work outlives the dialog here, and whoever gave this closes the editor in it. */
  kept?: Kept<BgEditor>;
  /** The picture's place in the caller's queue, from 1. */
  queueIndex?: number;
  /**
   * The queue tag and the skip button appear when this is above 1.
   */
  queueTotal?: number;
  /** Try the classic cut as soon as the picture is loaded. */
  autoCutOnOpen?: boolean;
  /** The caller is storing the result. */
  saving?: boolean;
  /** Why the caller could not store it: the editor covers the caller's own banner. */
  error?: string | null;
  /** Awaited. The editor stays open until the caller removes it. */
  onSave: SaveSticker;
  /**
   * Asks about unsaved edits first, just as closing does.
   */
  onSkip?(): void;
  onClose(): void;
}

/** Cuts a still picture out of its background by hand. Give each picture its own `key`. */
export function StickerBgEditorModal({
  file,
  kept,
  queueIndex = 1,
  queueTotal = 1,
  autoCutOnOpen = true,
  saving = false,
  error,
  onSave,
  onSkip,
  onClose,
}: StickerBgEditorModalProps) {
  const panel = useRef<HTMLDivElement>(null);
  const titleId = useId();
  // A kept editor wins over a new one, so a dialog that is mounted again finds the same picture
  // and history. The settings below are not kept and start from their defaults.
  const [editor] = useState(() => kept?.getState() ?? createBgEditor());
  const [settings, setSettings] = useState(DEFAULT_SETTINGS);
  // The hints speak of the picture above them. Beside wide pictures stand only the tools.
  const hasHintBelow = useMediaQuery('(min-width: 900px)');
  // Painting leaves `history` the same object until the stroke ends, so the dialog does not render
  // again for each segment.
  const history = useStore(editor.store, (state) => state.picture?.history);
  const task = useStore(editor.store, (state) => state.task);
  // The task covers the export and the awaited `onSave`; the prop covers a caller whose storing
  // goes on after `onSave` has returned.
  const isSaving = saving || task === 'save';
  // Leaving is held back during a save or a model run. A picture that is still loading may be
  // left.
  const mustStay = isSaving || task === 'model';
  // The wand is quick enough for people to go on: what they do meanwhile waits for its turn.
  const blocked = saving || !history || (task !== null && task !== 'wand');
  // With edits in the picture `leaveBy` puts the question first and calls its argument once the
  // user agrees. `isAsking` silences the undo keys meanwhile.
  const { leaveBy, isAsking, question } = useDiscardQuestion(useStore(editor.store, hasEdits));

  useEffect(() => {
    // A kept editor may already hold the picture or be loading it, and opening again would start
    // its history afresh. Without `kept`, a changed `file` or `autoCutOnOpen` runs the cleanup
    // first: the editor closes, late results of the old picture are dropped, and the new file
    // loads.
    if (!editor.isOpen()) void editor.open(file, autoCutOnOpen);
    kept?.setState(editor, true);
    // The finger may still be down when a call takes the screen away.
    return kept ? editor.endStroke : editor.close;
  }, [editor, file, autoCutOnOpen, kept]);

  // The buttons are disabled by `mustStay`, but Escape and the back button come in through the
  // overlay, so the check is repeated here. A tap outside is filtered out before it gets this far.
  const close = () => {
    if (!mustStay) leaveBy(onClose);
  };
  useLayoutLock(true);
  useUndoKeys(editor, blocked || isAsking);
  // React's focus events bubble, so one handler on the panel hears of focus anywhere inside it.
  const rememberFocus = useRefocusAfter(blocked);

  return (
    <Overlay layer="sheet" onClose={(by) => by !== 'tap' && close()}>
      <div
        ref={panel}
        role="dialog"
        aria-modal="true"
        aria-labelledby={titleId}
        tabIndex={-1}
        className={css.editor}
        data-qel-sticker-bg-editor="true"
        onFocus={(event) => rememberFocus(event.target)}
      >
        <header className={css.head}>
          <div className={css.title}>
            <h2 id={titleId}>Редактор фона стикера</h2>
            {queueTotal > 1 && <Tag>{`${queueIndex} из ${queueTotal}`}</Tag>}
          </div>
          <StatusLine editor={editor} />
          <div className={css.keys}>
            <IconButton
              icon={Undo2}
              label="Отменить"
              title="Отменить (Ctrl+Z)"
              disabled={blocked || !canUndo(history)}
              onClick={editor.undo}
              data-qel-bg-undo="true"
            />
            <IconButton
              icon={Redo2}
              label="Повторить"
              title="Повторить (Ctrl+Y)"
              disabled={blocked || !canRedo(history)}
              onClick={editor.redo}
              data-qel-bg-redo="true"
            />
            <Button
              look="plain"
              icon={RotateCcw}
              title="Вернуть исходное фото целиком"
              aria-label="Сброс"
              className={css.reset}
              disabled={blocked}
              onClick={editor.reset}
              data-qel-bg-reset="true"
            >
              <span>Сброс</span>
            </Button>
            <IconButton icon={X} label="Закрыть редактор" disabled={mustStay} onClick={close} />
          </div>
        </header>

        <Stage editor={editor} settings={settings} blocked={blocked} />

        {hasHintBelow && <p className={css.hint}>{TOOL_HINTS[settings.tool]}</p>}
        <div className={css.side}>
          <ToolPanel
            settings={settings}
            hasHint={!hasHintBelow}
            onChange={(change) => setSettings({ ...settings, ...change })}
          />
          <AutomaticCuts editor={editor} tolerance={settings.tolerance} disabled={blocked} />
        </div>

        <footer className={css.foot}>
          {error && <ErrorLine>{error}</ErrorLine>}
          <div className={css.choices}>
            <Button look="plain" disabled={mustStay} onClick={close}>
              Отмена
            </Button>
            {onSkip && queueTotal > 1 && (
              <Button look="plain" disabled={mustStay} onClick={() => leaveBy(onSkip)}>
                Пропустить
              </Button>
            )}
            <Button
              look="primary"
              className={css.save}
              busy={isSaving}
              disabled={blocked}
              onClick={() => editor.save(onSave)}
              data-qel-bg-save="true"
            >
              {isSaving ? 'Сохранение...' : 'Сохранить стикер'}
            </Button>
          </div>
        </footer>
      </div>
      {question}
    </Overlay>
  );
}

/**
 * Subscribes by itself, so a new status text renders this line and not the whole dialog. The
 * `status` role lets screen readers announce the change.
 */
function StatusLine({ editor }: { editor: BgEditor }) {
  const status = useStore(editor.store, (state) => state.status);
  const failed = useStore(editor.store, (state) => state.failed);
  return (
    <p role="status" className={classes(css.status, failed && css.failed)}>
      {status}
    </p>
  );
}

/**
 * The edge cut and the halo removal work on the picture as it is now; the model's cut starts from
 * the source and so replaces work done by hand, though as one step that can be undone. The first
 * and the second use the wand's tolerance.
 */
function AutomaticCuts({ editor, tolerance, disabled }: { editor: BgEditor; tolerance: number; disabled: boolean }) {
  return (
    <div className={css.cuts}>
      <SheetItem
        icon={<Icon of={Scissors} size={20} />}
        label="Убрать фон с краёв"
        title="Автоматически удалить фон от краёв картинки с учётом текущей чувствительности"
        disabled={disabled}
        onClick={() => editor.cutFromEdges(tolerance)}
        data-qel-bg-auto-border="true"
      />
      <SheetItem
        icon={<Icon of={Sparkles} size={20} />}
        label="Авто-вырезка ИИ"
        title="Запустить нейросеть для выделения главного объекта"
        disabled={disabled}
        onClick={() => editor.autoCut(tolerance)}
        data-qel-bg-auto-ai="true"
      />
      <SheetItem
        icon={<Icon of={CircleDashed} size={20} />}
        label="Убрать ореол по контуру"
        title="Убрать белую или цветную кайму вокруг вырезанного стикера"
        disabled={disabled}
        onClick={editor.removeHalo}
        data-qel-bg-defringe="true"
      />
    </div>
  );
}

/** A button loses the focus when its own work disables it, and gets it back here. */
function useRefocusAfter(blocked: boolean) {
  // A ref, since remembering the element must not cause a render.
  const focused = useRef<HTMLElement>(null);
  useEffect(() => {
    // Runs after the commit that enabled the button again. Focus on `body` means that nobody holds
    // it; if the user has moved on to another control, it is left there.
    if (!blocked && document.activeElement === document.body) focused.current?.focus({ preventScroll: true });
  }, [blocked]);
  return (element: HTMLElement) => {
    focused.current = element;
  };
}
