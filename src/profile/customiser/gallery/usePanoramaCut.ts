import { type ChangeEvent, useEffect, useRef, useState } from 'react';
import { failureText, isAbortError } from '../../../core/failure';
import { canFitPanoramaAtSlot } from '../../gallery/freeSlots';
import { sliceImageToPanoramaFiles } from '../../panorama/slicePanorama';
import type { PanoramaCutPreset } from '../../presets/panoramaCuts';
import type { ProfileCustomizerPanelProps } from '../customiserProps';
import type { SlotBoardState } from './useSlotBoard';

export type PanoramaCutState = ReturnType<typeof usePanoramaCut>;

/** From the press on a cut, over the file picker and the slicer, to the caller. */
export function usePanoramaCut(board: SlotBoardState, onApply: ProfileCustomizerPanelProps['onApplyPanoramaFiles']) {
  const [slicing, setSlicing] = useState(false);
  const fileInput = useRef<HTMLInputElement>(null);
  const pending = useRef<{ preset: PanoramaCutPreset; startSlot: number | null }>(null);
  const running = useRef<AbortController>(null);

  // A cut takes seconds, and the callback of its first render would work on old drafts.
  const latestApply = useRef(onApply);
  useEffect(() => {
    latestApply.current = onApply;
  });
  useEffect(() => () => running.current?.abort(), []);

  /** Why the cut can't begin at the chosen start slot, if it can't. */
  function findObstacle(preset: PanoramaCutPreset): string {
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

  async function onPanoramaFilePicked({ target }: ChangeEvent<HTMLInputElement>) {
    const file = target.files?.[0];
    // Or the same file, picked again, would raise no event.
    target.value = '';
    const request = pending.current;
    pending.current = null;
    if (!file || !request) return;

    running.current = new AbortController();
    setSlicing(true);
    board.setPanoramaError('');
    try {
      const cut = await sliceImageToPanoramaFiles(file, request.preset, running.current.signal);
      const { presetId, cols, rows, totalAspectRatio } = cut;
      await latestApply.current(
        cut.files,
        cut.recommendedLayout,
        cut.recommendedGap,
        cut.recommendedSpans,
        cut.recommendedAspects,
        { presetId, cols, rows, totalAspectRatio, startSlot: request.startSlot },
      );
      board.clearChoice();
    } catch (error) {
      if (!isAbortError(error)) board.setPanoramaError(failureText(error, 'Не удалось нарезать изображение'));
    } finally {
      setSlicing(false);
    }
  }

  return { slicing, fileInput, findObstacle, choosePanoramaCutPreset, onPanoramaFilePicked };
}
