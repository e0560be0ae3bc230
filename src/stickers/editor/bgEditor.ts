/*
 * Holds one picture, its undo history and the running work in a zustand store, and offers the
 * operations that change them. A step starts from `editablePicture`, computes new pixels, often in
 * an awaited job, and enters the history through `push`. Two guards keep the order: `takeTurn`
 * makes operations wait for the wand's clicks before them, and `task` turns away whatever comes
 * while other work runs. Closing cancels the current picture, after which its late results are
 * ignored. Strokes skip the queue and paint on a copy until they end.
 */
import { createStore } from 'zustand/vanilla';
import { failureText } from '../../core/failure';
import { createLatest } from '../../core/tools/latest';
import { createMutex } from '../../core/tools/mutex';
import { canRedo, canUndo, pushStep, redo, startHistory, type UndoHistory, undo } from '../../core/tools/undoHistory';
import { applyBrushSegment, type BrushOptions } from '../pixels/brush';
import { isSamePicture, type Pixels } from '../pixels/grid';
import { hasTransparentPixel, isAlreadyCutOut, keptShare } from '../pixels/transparency';
import type { WandOptions } from '../pixels/wand';
import { runAutoBackgroundRemoval } from '../preparation/autoCut';
import { loadStickerPixels, runPixelJob } from '../preparation/pixelWorker';
import { exportSticker } from '../preparation/processStickerImage';
import { FAILURES, STATUS } from './statusTexts';

/**
 * Used for the cut on opening, before the user has had a chance to set a tolerance.
 */
const OPENING_TOLERANCE = 32;
/** A cut that keeps or removes less than this share has found no figure. */
const MIN_CUT_SHARE = 0.03;

export interface Point {
  x: number;
  y: number;
}

export interface BgEditorState {
  /** Null until the picture is loaded. The source never changes. */
  picture: { source: ImageData; history: UndoHistory<Pixels> } | null;
  /** What the editor showed before anybody touched it. */
  untouched: Pixels | null;
  /** The stroke being painted; it enters the history when it ends. */
  stroke: { pixels: Pixels; last: Point; brush: BrushOptions } | null;
  /** While a task runs, nothing else may change the picture. Only the model takes long enough to be shown. */
  task: 'load' | 'wand' | 'job' | 'model' | 'save' | null;
  status: string;
  /** The status tells of a failure. */
  failed: boolean;
}

type Picture = NonNullable<BgEditorState['picture']>;
type Step = { pixels: Pixels; status: string };
/**
 * The result is awaited whatever its type, so a returned promise keeps the editor in its saving
 * state.
 */
export type SaveSticker = (file: File, hasTransparency: boolean) => unknown;
export type BgEditor = ReturnType<typeof createBgEditor>;

const INITIAL: BgEditorState = {
  picture: null,
  untouched: null,
  stroke: null,
  task: null,
  status: STATUS.first,
  failed: false,
};

/** Somebody's work is in the picture. */
export const hasEdits = ({ picture, untouched }: BgEditorState) =>
  picture !== null && picture.history.current !== untouched;

/** Wraps the pixels without copying them. */
export const toImageData = (pixels: Pixels, { width, height }: ImageData) =>
  new ImageData(pixels as ImageDataArray, width, height);

/** The picture under the editor's tools, and its history. Points are in pixels of the picture. */
export function createBgEditor() {
  const store = createStore(() => INITIAL);
  /** The late results of a picture that was closed are dropped. */
  const pictures = createLatest();
  const takeTurn = createMutex();

  // Also clears the mark of an earlier failure.
  const report = (status: string) => store.setState({ status, failed: false });
  const currentOf = ({ source, history }: Picture) => toImageData(history.current, source);

  /** After the wand's clicks so far. Only what returns a promise makes the next one wait. */
  function inTurn(work: () => void | Promise<void>): void {
    // Joined when the call is made, not when its turn comes: a click that waited while its picture
    // was closed must not land on the next one.
    const { isLatest: isOpen } = pictures.join();
    void takeTurn(() => (isOpen() ? work() : undefined));
  }

  // The gate for changes: null before loading, during a task and during a stroke, and callers then
  // do nothing.
  function editablePicture(): Picture | null {
    const { picture, task, stroke } = store.getState();
    return task || stroke ? null : picture;
  }

  // The stroke goes in the same update as the new history, so no render can show the picture
  // without either.
  function push(picture: Picture, { pixels, status }: Step): void {
    store.setState({ picture: { ...picture, history: pushStep(picture.history, pixels) }, stroke: null });
    report(status);
  }

  // Turns a failure into a status text instead of a rejection, which is why callers can drop the
  // promise with `void`. The picture stays as it was before the failure.
  async function runTask(
    task: BgEditorState['task'],
    fallback: string,
    work: (isOpen: () => boolean) => Promise<void>,
  ): Promise<void> {
    const { isLatest: isOpen } = pictures.join();
    store.setState({ task });
    try {
      await work(isOpen);
    } catch (error) {
      if (isOpen()) store.setState({ status: failureText(error, fallback), failed: true });
    } finally {
      // A task of a closed picture must not clear the `task` of the picture opened after it.
      if (isOpen()) store.setState({ task: null });
    }
  }

  async function addStep(
    task: 'wand' | 'job' | 'model',
    make: (picture: Picture, onStatus: (text: string) => void) => Promise<Step | null>,
  ): Promise<void> {
    // Read when the turn comes, so a second wand click works on the result of the first.
    const picture = editablePicture();
    if (!picture) return;
    await runTask(task, task === 'model' ? FAILURES.autoCut : FAILURES.job, async (isOpen) => {
      const step = await make(picture, (text) => isOpen() && report(text));
      // A null step means that nothing changed, and leaves the history alone.
      if (step && isOpen()) push(picture, step);
    });
  }

  // Keys can ask for a move that the history cannot make; then neither the picture nor the status
  // changes.
  function travel(can: typeof canUndo, move: typeof undo, status: string): void {
    const picture = editablePicture();
    if (!picture || !can(picture.history)) return;
    store.setState({ picture: { ...picture, history: move(picture.history) } });
    report(status);
  }

  // Paints from the last point to the new one, so fast moves leave no gaps between events.
  function extendStroke(to: Point): void {
    const { picture, stroke } = store.getState();
    if (!picture || !stroke) return;
    const { data, width, height } = picture.source;
    applyBrushSegment(stroke.pixels, data, width, height, stroke.last.x, stroke.last.y, to.x, to.y, stroke.brush);
    // The pixels were changed in place. The new `stroke` object is what tells subscribers to draw
    // them.
    store.setState({ stroke: { ...stroke, last: to } });
  }

  // None of these functions uses `this`, so the dialog can pass them on as bare callbacks.
  return {
    store,

    open: (file: Blob, autoCut: boolean) =>
      runTask('load', FAILURES.load, async (isOpen) => {
        const source = await loadStickerPixels(file);
        if (!isOpen()) return;
        // The source, the first history entry and `untouched` share one array. Nobody may write
        // into it.
        const picture = { source, history: startHistory(source.data) };
        // The photo is on screen while the cut is still computed, but `task` stays 'load', so the
        // tools wait.
        store.setState({ picture, untouched: source.data });
        if (!autoCut || isAlreadyCutOut(source.data)) return report(STATUS.opened);

        const cut = await runPixelJob({ kind: 'classicCut', picture: source, tolerance: OPENING_TOLERANCE });
        if (!isOpen()) return;
        const kept = keptShare(cut.data);
        // Keeping 0.98 means that just 0.02 was removed, and keeping 0.02 means that the figure
        // went too. Both leave the picture uncut.
        if (kept <= MIN_CUT_SHARE || kept >= 1 - MIN_CUT_SHARE) return report(STATUS.openedUncut);
        push(picture, { pixels: cut.data, status: STATUS.openedCut });
        // The automatic cut can be undone but is nobody's work, so closing right after it asks
        // nothing.
        store.setState({ untouched: cut.data });
      }),

    /** Has its picture, or is about to. */
    isOpen(): boolean {
      // False again after a failed load, so a dialog that is mounted anew tries once more.
      const { picture, task } = store.getState();
      return picture !== null || task !== null;
    },

    close(): void {
      // Without this a job still running would write its result into the emptied state.
      pictures.cancel();
      store.setState(INITIAL);
    },

    undo: () => inTurn(() => travel(canUndo, undo, STATUS.undone)),
    redo: () => inTurn(() => travel(canRedo, redo, STATUS.redone)),

    reset: () =>
      inTurn(() => {
        const picture = editablePicture();
        // Pushed as a step, so the reset can itself be undone.
        if (picture) push(picture, { pixels: picture.source.data, status: STATUS.reset });
      }),

    eraseWithWand: ({ x, y }: Point, options: WandOptions) =>
      inTurn(() =>
        addStep('wand', async (picture, onStatus) => {
          const before = currentOf(picture);
          const job = { kind: 'wand', picture: before, source: picture.source.data, x, y, options } as const;
          const { data: pixels } = await runPixelJob(job);
          // A click on an area that is already empty gives the same pixels and must not become an
          // undo step.
          if (!isSamePicture(pixels, before.data))
            return { pixels, status: options.contiguous ? STATUS.regionErased : STATUS.colorErased };
          onStatus(STATUS.nothingErased);
          return null;
        }),
      ),

    // Not queued, since paint has to follow the hand: while a task runs, the stroke simply does
    // not begin.
    startStroke(point: Point, brush: BrushOptions): void {
      const picture = editablePicture();
      if (!picture) return;
      // The copy keeps the history's entry intact for undo.
      store.setState({ stroke: { pixels: picture.history.current.slice(), last: point, brush } });
      // A segment from the point to itself, so a press without a move also reaches the brush.
      extendStroke(point);
    },
    extendStroke,
    endStroke(): void {
      // Does nothing without a stroke, so the dialog can call it on any unmount.
      const { picture, stroke } = store.getState();
      if (!picture || !stroke) return;
      push(picture, {
        pixels: stroke.pixels,
        status: stroke.brush.mode === 'restore' ? STATUS.restored : STATUS.erased,
      });
    },

    cutFromEdges: (tolerance: number) =>
      inTurn(() => {
        // The promise is not returned, so the turn ends at once while `task` is already set.
        // Operations that follow are then dropped, not saved up until the cut is done.
        void addStep('job', async (picture) => {
          const cut = await runPixelJob({ kind: 'classicCut', picture: currentOf(picture), tolerance });
          return { pixels: cut.data, status: STATUS.edgesCut };
        });
      }),

    removeHalo: () =>
      inTurn(() => {
        void addStep('job', async (picture) => {
          const cleaned = await runPixelJob({ kind: 'removeHalo', picture: currentOf(picture) });
          return { pixels: cleaned.data, status: STATUS.haloRemoved };
        });
      }),

    /** Starts from the source: the model has to see the whole scene. */
    autoCut: (tolerance: number) =>
      inTurn(() => {
        void addStep('model', async ({ source }, onStatus) => {
          onStatus(STATUS.modelStarting);
          const { picture, usedAi } = await runAutoBackgroundRemoval(source, { tolerance, onStatus });
          // The helper may fall back to the classic cut, and the status says which of the two was
          // made.
          return { pixels: picture.data, status: usedAi ? STATUS.modelCut : STATUS.classicCut };
        });
      }),

    save: (onSave: SaveSticker) =>
      inTurn(() => {
        const picture = editablePicture();
        if (!picture) return;
        void runTask('save', FAILURES.save, async (isOpen) => {
          const sticker = await exportSticker(currentOf(picture), hasTransparentPixel(picture.history.current));
          // Nothing is handed over if the picture was closed during the export. Awaiting the
          // caller keeps `task` at 'save', and a rejection becomes a failure status with the edits
          // still there.
          if (isOpen()) await onSave(sticker.file, sticker.hasTransparency);
        });
      }),
  };
}
