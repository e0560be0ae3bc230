/*
 * Shows one pack: its name and count, then either a notice that it is empty or a scrolling grid of
 * sticker buttons. Every sticker has its button from the start, but pictures are filled in as
 * scrolling nears them. Horizontal swipes over the whole area are passed to the caller as steps
 * between packs.
 */
import { type Touch, type TouchEvent, type UIEvent, useRef, useState } from 'react';
import type { Sticker, StickerPack } from '../../../protocol/stickers';
import { OneLine } from '../../widgets/format/OneLine';
import { Button } from '../../widgets/kit/Button';
import { walkButtons } from '../../widgets/kit/walkButtons';
import { PackSticker } from '../element/PackSticker';
import css from './StickerPickerGrid.module.css';

/**
 * Also the row length for the arrow keys and for counting the rows scrolled past, so the grid's
 * layout has to agree with it.
 */
const COLUMNS = 4;
/** Cells further down stay empty until the scrolling nears them: each sticker costs a request for its signature. */
const CELLS_AHEAD = 8 * COLUMNS;
const SWIPE_PX = 55;
/** How many times longer than high a swipe must be. */
const SWIPE_FLATNESS = 1.6;

interface PackContentProps {
  pack: StickerPack;
  onSelect: (sticker: Sticker) => void;
  /** 1 for the next pack, -1 for the previous one. */
  onSwipe: (step: number) => void;
  onAdd?: () => void;
}

export function PackContent({ pack: { id, name, stickers }, onSelect, onSwipe, onAdd }: PackContentProps) {
  const touchStart = useRef<Touch | undefined>(undefined);
  const [filledCells, setFilledCells] = useState(CELLS_AHEAD);

  const startTouch = ({ changedTouches }: TouchEvent) => {
    touchStart.current = changedTouches[0];
  };
  const endTouch = ({ changedTouches }: TouchEvent) => {
    const [start, end] = [touchStart.current, changedTouches[0]];
    // Cleared at once, so that an end without a start of its own is ignored.
    touchStart.current = undefined;
    if (!start || !end) return;
    const [dx, dy] = [end.clientX - start.clientX, end.clientY - start.clientY];
    // 56 px left and level gives 1, the next pack. 80 px left and 50 down gives nothing, as 1.6 *
    // 50 is 80 and the swipe must be longer than that.
    if (Math.abs(dx) > Math.max(SWIPE_PX, SWIPE_FLATNESS * Math.abs(dy))) onSwipe(dx < 0 ? 1 : -1);
  };
  const fillAhead = ({ currentTarget: { scrollTop, firstElementChild } }: UIEvent) => {
    // The first cell stands for the height of every row; 1 avoids a division by zero while it has
    // none. With cells 80 px high, a scrollTop of 170 makes 3 rows, so 3 * 4 + 32 = 44 cells are
    // filled.
    const passedRows = Math.ceil(scrollTop / (firstElementChild?.clientHeight || 1));
    // It only grows: scrolling back up does not take pictures away again.
    setFilledCells((filled) => Math.max(filled, passedRows * COLUMNS + CELLS_AHEAD));
  };

  return (
    <div className={css.content} data-qel-sticker-pack-content={id} onTouchStart={startTouch} onTouchEnd={endTouch}>
      <h3 className={css.head}>
        <OneLine text={name} />
        <span>{stickers.length} шт.</span>
      </h3>
      {stickers.length === 0 ? (
        <div className={css.notice}>
          <p>В этом паке пока нет стикеров</p>
          {onAdd && <Button onClick={onAdd}>Добавить или импортировать стикеры</Button>}
        </div>
      ) : (
        <div
          role="toolbar"
          aria-label="Стикеры"
          className={css.grid}
          onScroll={fillAhead}
          onKeyDown={(event) => walkButtons(event, COLUMNS)}
        >
          {stickers.map((sticker, index) => (
            <button
              key={sticker.id}
              type="button"
              aria-label={sticker.emoji || 'Sticker'}
              tabIndex={index > 0 ? -1 : 0}
              data-qel-sticker-item={sticker.id}
              onClick={() => onSelect(sticker)}
            >
              {index < filledCells && <PackSticker sticker={sticker} alt={sticker.emoji || 'Sticker'} />}
            </button>
          ))}
        </div>
      )}
    </div>
  );
}
