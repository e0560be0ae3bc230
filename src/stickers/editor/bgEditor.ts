import { createStore } from 'zustand/vanilla';
import { failureText } from '../../core/failure';
import { createLatest } from '../../core/tools/latest';
import { canRedo, canUndo, pushStep, redo, startHistory, type UndoHistory, undo } from '../../core/tools/undoHistory';
import { applyBrushSegment, type BrushOptions } from '../pixels/brush';
import type { Pixels } from '../pixels/grid';
import { hasTransparentPixel, isAlreadyCutOut, keptShare } from '../pixels/transparency';
import { magicWandEraseAtPoint, type WandOptions } from '../pixels/wand';
import { runAutoBackgroundRemoval } from '../preparation/autoCut';
import { loadStickerPixels, runPixelJob } from '../preparation/pixelWorker';
import { exportSticker } from '../preparation/processStickerImage';
import { FAILURES, STATUS } from './statusTexts';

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
  /** The stroke being painted; it enters the history when it ends. */
  stroke: { pixels: Pixels; last: Point; brush: BrushOptions } | null;
  /** While a task runs, nothing else may change the picture. Only the model takes long enough to be shown. */
  task: 'load' | 'job' | 'model' | 'save' | null;
  status: string;
  /** The status tells of a failure. */
  failed: boolean;
}

type Picture = NonNullable<BgEditorState['picture']>;
type Step = { pixels: Pixels; status: string };
export type SaveSticker = (file: File, hasTransparency: boolean) => unknown;
export type BgEditor = ReturnType<typeof createBgEditor>;

const INITIAL: BgEditorState = { picture: null, stroke: null, task: null, status: STATUS.first, failed: false };

/** Wraps the pixels without copying them. */
export const toImageData = (pixels: Pixels, { width, height }: ImageData) =>
  new ImageData(pixels as ImageDataArray, width, height);

/** The picture under the editor's tools, and its history. Points are in pixels of the picture. */
export function createBgEditor() {
  const store = createStore(() => INITIAL);
  /** The late results of a picture that was closed are dropped. */
  const pictures = createLatest();

  const report = (status: string) => store.setState({ status, failed: false });
  const currentOf = ({ source, history }: Picture) => toImageData(history.current, source);

  function editablePicture(): Picture | null {
    const { picture, task, stroke } = store.getState();
    return task || stroke ? null : picture;
  }

  function push(picture: Picture, { pixels, status }: Step): void {
    store.setState({ picture: { ...picture, history: pushStep(picture.history, pixels) }, stroke: null });
    report(status);
  }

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
      if (isOpen()) store.setState({ task: null });
    }
  }

  async function addStep(
    task: 'job' | 'model',
    make: (picture: Picture, onStatus: (text: string) => void) => Promise<Step>,
  ): Promise<void> {
    const picture = editablePicture();
    if (!picture) return;
    await runTask(task, task === 'model' ? FAILURES.autoCut : FAILURES.job, async (isOpen) => {
      const step = await make(picture, (text) => isOpen() && report(text));
      if (isOpen()) push(picture, step);
    });
  }

  function travel(can: typeof canUndo, move: typeof undo, status: string): void {
    const picture = editablePicture();
    if (!picture || !can(picture.history)) return;
    store.setState({ picture: { ...picture, history: move(picture.history) } });
    report(status);
  }

  function extendStroke(to: Point): void {
    const { picture, stroke } = store.getState();
    if (!picture || !stroke) return;
    const { data, width, height } = picture.source;
    applyBrushSegment(stroke.pixels, data, width, height, stroke.last.x, stroke.last.y, to.x, to.y, stroke.brush);
    store.setState({ stroke: { ...stroke, last: to } });
  }

  return {
    store,

    open: (file: Blob, autoCut: boolean) =>
      runTask('load', FAILURES.load, async (isOpen) => {
        const source = await loadStickerPixels(file);
        if (!isOpen()) return;
        const picture = { source, history: startHistory(source.data) };
        store.setState({ picture });
        if (!autoCut || isAlreadyCutOut(source.data)) return report(STATUS.opened);

        const cut = await runPixelJob({ kind: 'classicCut', picture: source, tolerance: OPENING_TOLERANCE });
        if (!isOpen()) return;
        const kept = keptShare(cut.data);
        if (kept > MIN_CUT_SHARE && kept < 1 - MIN_CUT_SHARE)
          push(picture, { pixels: cut.data, status: STATUS.openedCut });
        else report(STATUS.openedUncut);
      }),

    close(): void {
      pictures.cancel();
      store.setState(INITIAL);
    },

    undo: () => travel(canUndo, undo, STATUS.undone),
    redo: () => travel(canRedo, redo, STATUS.redone),

    reset(): void {
      const picture = editablePicture();
      if (picture) push(picture, { pixels: picture.source.data, status: STATUS.reset });
    },

    eraseWithWand({ x, y }: Point, options: WandOptions): void {
      const picture = editablePicture();
      if (!picture) return;
      const { data, width, height } = picture.source;
      const pixels = picture.history.current.slice();
      const changed = magicWandEraseAtPoint(pixels, data, width, height, x, y, options);
      if (changed > 0) push(picture, { pixels, status: options.contiguous ? STATUS.regionErased : STATUS.colorErased });
      else report(STATUS.nothingErased);
    },

    startStroke(point: Point, brush: BrushOptions): void {
      const picture = editablePicture();
      if (!picture) return;
      store.setState({ stroke: { pixels: picture.history.current.slice(), last: point, brush } });
      extendStroke(point);
    },
    extendStroke,
    endStroke(): void {
      const { picture, stroke } = store.getState();
      if (!picture || !stroke) return;
      push(picture, {
        pixels: stroke.pixels,
        status: stroke.brush.mode === 'restore' ? STATUS.restored : STATUS.erased,
      });
    },

    cutFromEdges: (tolerance: number) =>
      addStep('job', async (picture) => {
        const cut = await runPixelJob({ kind: 'classicCut', picture: currentOf(picture), tolerance });
        return { pixels: cut.data, status: STATUS.edgesCut };
      }),

    removeHalo: () =>
      addStep('job', async (picture) => {
        const cleaned = await runPixelJob({ kind: 'removeHalo', picture: currentOf(picture) });
        return { pixels: cleaned.data, status: STATUS.haloRemoved };
      }),

    /** Starts from the source: the model has to see the whole scene. */
    autoCut: (tolerance: number) =>
      addStep('model', async ({ source }, onStatus) => {
        onStatus(STATUS.modelStarting);
        const { picture, usedAi } = await runAutoBackgroundRemoval(source, { tolerance, onStatus });
        return { pixels: picture.data, status: usedAi ? STATUS.modelCut : STATUS.classicCut };
      }),

    async save(onSave: SaveSticker): Promise<void> {
      const picture = editablePicture();
      if (!picture) return;
      await runTask('save', FAILURES.save, async (isOpen) => {
        const sticker = await exportSticker(currentOf(picture), hasTransparentPixel(picture.history.current));
        if (isOpen()) await onSave(sticker.file, sticker.hasTransparency);
      });
    },
  };
}
