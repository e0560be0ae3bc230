/*
 * Offers ways to cut one picture into a panorama spread over several gallery cells. `StartLine`
 * tells where the first part will go, and a press on a `CutButton` hands the preset to the
 * `panorama` state, which also holds the ref of the file picker and receives the picked file. Free
 * cells, the start cell and the error text are read from `board`, so the buttons follow what
 * happens on the slot board below.
 */
import { Scissors } from 'lucide-react';
import type { Ref } from 'react';
import { FilePicker } from '../../../widgets/kit/FilePicker';
import { getNextAutoPanoramaStartSlot } from '../../gallery/freeSlots';
import { PROFILE_GALLERY_MAX } from '../../presets/gallery';
import { PANORAMA_CUT_PRESETS, type PanoramaCutPreset } from '../../presets/panoramaCuts';
import { ErrorBanner } from '../controls/ErrorBanner';
import { Group, Note, TextButton } from '../controls/Group';
import type { GalleryTabProps } from './GalleryTab';
import css from './PanoramaSection.module.css';
import { CutSketch } from './sketches';
import type { SlotBoardState } from './useSlotBoard';

/**
 * The ref is taken apart from the other props because it belongs to the outer group, which the tab
 * scrolls to, while the rest is passed on to each cut button.
 */
export function PanoramaSection({ ref, ...props }: GalleryTabProps & { ref: Ref<HTMLElement> }) {
  const { board, panorama } = props;
  return (
    <Group
      ref={ref}
      main
      icon={Scissors}
      title={
        <>
          Витрина-панорама из 1 фото / GIF<span className={css.sign}> ✂️</span>
        </>
      }
      end={
        <>
          <span>
            Свободно {board.freeCount}/{PROFILE_GALLERY_MAX}
          </span>
          {panorama.slicing && (
            <span role="status" className={css.slicing}>
              Нарезка...
            </span>
          )}
        </>
      }
    >
      <Note>
        Новые панорамы добавляются к текущей витрине (старые не удаляются): после вертикальной — рядом, после
        горизонтальной — ниже.
      </Note>
      <StartLine board={board} />
      <FilePicker
        ref={panorama.fileInput}
        accept="image/*,.gif"
        onFiles={([file]) => void panorama.onPanoramaFilePicked(file)}
      />
      {board.panoramaError && <ErrorBanner data-qel-panorama-error="true" text={board.panoramaError} />}
      <div className={css.cuts}>
        {PANORAMA_CUT_PRESETS.map((cut) => (
          <CutButton key={cut.id} {...props} cut={cut} />
        ))}
      </div>
    </Group>
  );
}

function StartLine({ board }: { board: SlotBoardState }) {
  // Compared with null because slot 0 is a valid start: a plain truth test would treat the first
  // cell as no choice. Slots count from zero and labels from one, so slot 0 reads as #1.
  if (board.startSlot !== null) {
    return (
      <p className={css.chosenStart} data-qel-panorama-start-badge={board.startSlot}>
        <span>Точка 1-й части: ячейка #{board.startSlot + 1}</span>
        <TextButton onClick={board.clearStart}>Сбросить (авто)</TextButton>
      </p>
    );
  }

  // Worked out from the slots on each render, so the suggestion follows uploads and moves. A
  // result of 4 is shown as cell #5; on null the number is left out and the hint remains.
  const automatic = getNextAutoPanoramaStartSlot(board.slots);
  return (
    <Note className={css.automaticStart}>
      Точка старта: <b>авто</b>
      {automatic !== null && ` (ячейка #${automatic + 1})`} — нажмите на любую пустую ячейку ниже, чтобы выбрать точку
      1-й части
    </Note>
  );
}

/**
 * A preset can be refused in two ways. Too few free cells disables the button; an obstacle found
 * by `panorama` marks it as occupied and explains why in the tooltip, but leaves it pressable.
 */
function CutButton({ cut, board, panorama, uploadingGallery }: GalleryTabProps & { cut: PanoramaCutPreset }) {
  const { freeCount, startSlot } = board;
  // An exact fit is allowed: six slices need six free cells, and with five the button is disabled.
  const tooLarge = cut.totalSlices > freeCount;
  // The count is checked first, so `findObstacle` is asked only about cuts that have enough free
  // cells in total. Any non-empty text replaces the hint in the tooltip and hides the start
  // number.
  const obstacle = tooLarge
    ? `Недостаточно свободных ячеек (нужно ${cut.totalSlices}, свободно ${freeCount})`
    : panorama.findObstacle(cut);

  return (
    <button
      type="button"
      className={css.cut}
      data-qel-panorama-preset={cut.id}
      title={obstacle || cut.hint}
      disabled={tooLarge || uploadingGallery || panorama.slicing}
      onClick={() => panorama.choosePanoramaCutPreset(cut)}
    >
      <CutSketch cut={cut} />
      <b>{cut.name}</b>
      {obstacle && <span className={css.refused}>{tooLarge ? 'нет места' : 'занято'}</span>}
      {!obstacle && startSlot !== null && <span className={css.fits}>с #{startSlot + 1}</span>}
      <small>{cut.hint}</small>
    </button>
  );
}
