/*
 * Takes a panorama from the press on a cut to the caller. The press is checked against the chosen
 * start, then waits in a ref while the file picker is open, and is taken from there when a file
 * arrives. The caller gets a promise of the tiles, so its work can begin before they are cut. A
 * failure is shown on the board, or as a notice if the panel has closed by then.
 */
import { useEffect, useRef, useState } from 'react';
import { failureText } from '../../../core/failure';
import { showNotice } from '../../../widgets/notices/notices';
import { canFitPanoramaAtSlot } from '../../gallery/freeSlots';
import type { CutPanorama } from '../../gallery/workflows';
import { sliceImageToPanoramaFiles } from '../../panorama/slicePanorama';
import type { PanoramaCutPreset } from '../../presets/panoramaCuts';
import type { ProfileCustomizerPanelProps } from '../customiserProps';
import type { SlotBoardState } from './useSlotBoard';

export type PanoramaCutState = ReturnType<typeof usePanoramaCut>;

interface CutChoice {
  preset: PanoramaCutPreset;
  startSlot: number | null;
}

/** From the press on a cut, over the file picker and the slicer, to the caller. */
export function usePanoramaCut(board: SlotBoardState, props: ProfileCustomizerPanelProps) {
  const [slicing, setSlicing] = useState(false);
  const fileInput = useRef<HTMLInputElement>(null);
  const pending = useRef<CutChoice>(null);
  // A ref, because the handler reads it after an await and needs the value of that moment, not of
  // the render it began in.
  const isMounted = useRef(false);
  useEffect(() => {
    isMounted.current = true;
    return () => {
      isMounted.current = false;
    };
  }, []);

  /** Why the cut can't begin at the chosen start slot, if it can't. */
  function findObstacle(preset: PanoramaCutPreset): string {
    // Without a chosen start nothing is checked here; the null travels on to the caller with the
    // tiles.
    if (board.startSlot === null) return '';
    const fit = canFitPanoramaAtSlot(board.slots, board.startSlot, preset.totalSlices);
    return fit.ok ? '' : fit.error;
  }

  function choosePanoramaCutPreset(preset: PanoramaCutPreset) {
    const obstacle = findObstacle(preset);
    board.setPanoramaError(obstacle);
    if (obstacle) return;
    pending.current = { preset, startSlot: board.startSlot };
    fileInput.current?.click();
  }

  async function onPanoramaFilePicked(file: File) {
    const request = pending.current;
    // Taken once: another change event without a new press finds null and does nothing.
    pending.current = null;
    if (!request) return;

    setSlicing(true);
    board.setPanoramaError('');
    const cutting = cutPanorama(file, request);
    try {
      // The caller's promise turns a failed cut into null, while the bare one still rejects here.
      // So the error is reported once, and the caller has no rejection of the cut to handle.
      await Promise.all([cutting, props.onApplyPanoramaFiles(cutting.catch(() => null))]);
      // Reached only when both have succeeded; after a failure the chosen start stays for another
      // try.
      board.clearChoice();
    } catch (error) {
      const text = failureText(error, 'Не удалось нарезать изображение');
      if (isMounted.current) board.setPanoramaError(text);
      else showNotice(text, 'error');
    } finally {
      setSlicing(false);
    }
  }

  return { slicing: slicing || props.slicing, fileInput, findObstacle, choosePanoramaCutPreset, onPanoramaFilePicked };
}

async function cutPanorama(file: File, { preset, startSlot }: CutChoice): Promise<CutPanorama> {
  const { presetId, cols, rows, totalAspectRatio, ...tiles } = await sliceImageToPanoramaFiles(file, preset);
  return { ...tiles, meta: { presetId, cols, rows, totalAspectRatio, startSlot } };
}
