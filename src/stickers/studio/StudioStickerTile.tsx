/*
 * Shows one sticker of a pack and, if the pack is the user's own, the buttons to edit its
 * background and to delete it. Editing is offered for still pictures only, and for a WebP that is
 * known only after its bytes have been read. The tile hands the sticker to the edit queue, whose
 * openingId then comes back to every tile, and deletion goes through the arming state shared by
 * the grid.
 */
import { Trash2, WandSparkles } from 'lucide-react';
import { type RefObject, useEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import type { Sticker } from '../../../protocol/stickers';
import { Icon } from '../../widgets/kit/Icon';
import { Spinner } from '../../widgets/kit/Spinner';
import { getStickerExtFromMime, isAnimatedSticker } from '../client/formats';
import { PackSticker } from '../element/PackSticker';
import { isAnimatedWebpFile } from '../preparation/animatedFiles';
import { DeleteButton } from './DeleteButton';
import css from './StudioStickerTile.module.css';
import { useStudio, useStudioAction } from './studio';
import type { ArmedDeletion } from './useArmedDeletion';

interface TileProps {
  sticker: Sticker;
  deletion: ArmedDeletion;
}

/**
 * Stickers of foreign packs get no tools, and so their files are not fetched for the animation
 * check either.
 */
export function StudioStickerTile({ sticker, isOwned, deletion }: TileProps & { isOwned: boolean }) {
  return (
    <li className={css.tile}>
      <PackSticker sticker={sticker} alt={sticker.emoji || 'Sticker'} />
      {isOwned && <TileTools sticker={sticker} deletion={deletion} />}
    </li>
  );
}

function TileTools({ sticker, deletion }: TileProps) {
  const { client, editing } = useStudio();
  const { busy, attempt } = useStudioAction();
  // Only one sticker is opened at a time, so any id here disables the edit button on all tiles,
  // while the spinner shows just on the matching one.
  const openingId = useStore(editing.store, (state) => state.openingId);
  const tools = useRef<HTMLDivElement>(null);
  const isStill = useIsStill(sticker, tools);
  const remove = () => attempt(() => client.deleteSticker(sticker.id), 'Не удалось удалить стикер');

  return (
    <div ref={tools} className={css.tools}>
      {isStill && (
        <button
          type="button"
          className={css.cut}
          aria-label="Вырезать или подправить фон стикера"
          title="Вырезать или подправить фон вручную (палочка / ластик)"
          data-qel-edit-sticker-bg={sticker.id}
          disabled={busy || openingId !== null}
          onClick={() => editing.reeditStickerBackground(sticker)}
        >
          {openingId === sticker.id ? <Spinner size={16} tone="text" /> : <Icon of={WandSparkles} size={16} />}
          Фон
        </button>
      )}
      <DeleteButton
        icon={Trash2}
        className={css.delete}
        label="Удалить стикер"
        armedLabel={deletion.armedId === sticker.id ? 'Подтвердить удаление стикера' : undefined}
        busy={busy}
        onClick={() => deletion.press(sticker.id, remove)}
      />
    </div>
  );
}

/** Only the bytes tell whether a WebP moves. They are fetched when its tile comes into view. */
function useIsStill(sticker: Sticker, tile: RefObject<Element | null>): boolean {
  const { client } = useStudio();
  const { mimeType, imageUrl, packId } = sticker;
  const isWebp = getStickerExtFromMime(mimeType, imageUrl) === 'webp';
  // Starts as false, so the edit button of a WebP appears once the check is done instead of
  // vanishing from animated ones.
  const [isStillWebp, setIsStillWebp] = useState(false);

  useEffect(() => {
    if (!isWebp || !tile.current) return undefined;
    const observer = new IntersectionObserver((entries) => {
      // The observer also reports once right after observe, even for a tile out of view, so that
      // first call must not start the download.
      if (!entries.some(({ isIntersecting }) => isIntersecting)) return;
      // Stops before the fetch, so that scrolling the tile out and in again does not download the
      // file a second time.
      observer.disconnect();
      // A failed fetch or check counts as not moving, so the edit button still appears.
      void client
        .getStickerBlob(imageUrl, packId)
        .then(isAnimatedWebpFile)
        // Opening the editor fetches and checks the file again, and reports a failure.
        .catch(() => false)
        .then((moves) => setIsStillWebp(!moves));
    });
    observer.observe(tile.current);
    return () => observer.disconnect();
  }, [client, isWebp, imageUrl, packId, tile]);

  // For formats other than WebP the sticker's own data decides at once, without a download.
  return isWebp ? isStillWebp : !isAnimatedSticker(sticker);
}
