/*
 * Shows one picture of a list in an overlay, with stepping, zooming, panning, saving and closing.
 * The outer component turns list and index into one item, and is empty when there is none. The
 * inner one joins three hooks: one finds an address for the picture, one keeps the view and reads
 * the pointer, one listens for keys and the wheel. Steps go out through `onIndexChange` and come
 * back as a new `index`. The position and address together form an identity that starts the
 * picture afresh.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react';
import { type MouseEvent, useRef, useState } from 'react';
import type { FileLease } from '../../core/session/files';
import { clamp } from '../../core/tools/clamp';
import { excerpt } from '../../core/tools/excerpt';
import { LongText } from '../format/LongText';
import { classes } from '../kit/classes';
import { ErrorLine } from '../kit/ErrorLine';
import { Icon } from '../kit/Icon';
import { Spinner } from '../kit/Spinner';
import { Overlay } from '../panels/Overlay';
import { LightboxBar } from './LightboxBar';
import css from './MediaLightbox.module.css';
import { useKeysAndWheel } from './useKeysAndWheel';
import { usePictureAddress } from './usePictureAddress';
import { useZoom } from './useZoom';
import { isZoomed, WHOLE_PICTURE, zoomTo } from './zoom';

export interface LightboxItem {
  /** The picture's address. With `open` it only tells one picture from another. */
  url: string;
  /**
   * Names the dialog, and stands in for a missing caption in the picture's `alt`.
   */
  fileName?: string;
  caption?: string;
  /** Shown before the caption. */
  badgeEmoji?: string;
  /** For a file of a message, `() => session.openFile(message)`: the viewer holds it while it is shown. */
  open?: () => Promise<FileLease>;
}

interface MediaLightboxProps {
  /** The viewer is open while there are any. */
  items: readonly LightboxItem[];
  /**
   * May lie outside the list: 7 among three pictures shows the last one.
   */
  index: number;
  onIndexChange: (index: number) => void;
  onClose: () => void;
  closeLabel?: string;
  /** Saves the picture and says how it went. Its `url` is readable. */
  onDownload?: (item: LightboxItem) => void;
}

/** One picture of a list over the whole screen. The caller holds the list and the index. */
export function MediaLightbox({ items, index, ...actions }: MediaLightboxProps) {
  // In an empty list no position holds an item, so `item` is undefined and nothing is drawn. The
  // hooks below live in a component of their own and so run only while there is a picture.
  const position = clamp(index, 0, items.length - 1);
  const item = items[position];
  return item ? <OpenLightbox item={item} position={position} count={items.length} {...actions} /> : null;
}

interface OpenLightboxProps extends Omit<MediaLightboxProps, 'items' | 'index'> {
  item: LightboxItem;
  position: number;
  count: number;
}

/** What a click may land on without closing the viewer. */
const CONTENT = 'header, img, button, [data-content]';

function OpenLightbox({ item, position, count, onIndexChange, onClose, closeLabel, onDownload }: OpenLightboxProps) {
  const viewer = useRef<HTMLDivElement>(null);
  // The direction of the last step picks the class with which the next picture comes in. 0 means
  // that there was no step yet, and neither class is set.
  const [lastStep, setLastStep] = useState(0);
  const picture = usePictureAddress(item);
  // The position is part of it because a list may hold the same address twice. As the `key` of the
  // picture's place it makes React build that place anew with each step.
  const identity = `${position} ${item.url}`;
  const canStep = count > 1;

  const step = (by: -1 | 1) => {
    setLastStep(by);
    // `%` keeps the sign in JavaScript, so `count` is added first: from 0 back among three, (0 - 1
    // + 3) % 3 is 2. From 2 onward, (2 + 1 + 3) % 3 is 0.
    onIndexChange((position + by + count) % count);
  };
  // What remains in `handlers` are three groups for three elements: the whole viewer, the area
  // that takes touches, and the picture itself.
  const { view, swipe, isDragging, ignoresClick, setView, ...handlers } = useZoom(identity, {
    canStep,
    onStep: step,
  });
  useKeysAndWheel(viewer, { onView: setView, onStep: canStep ? step : undefined });

  const closeBeside = ({ target }: MouseEvent) => {
    // A drag may end beside the picture, and the browser then sends a click to the viewer, which
    // must not close it. `closest` also finds a button when the click lands on the icon in it.
    if (!ignoresClick.current && !(target as Element).closest(CONTENT)) onClose();
  };
  const { zoom, pan } = view;
  // While dragging, the class for that replaces the one for a zoomed picture.
  const state = isDragging ? css.dragging : isZoomed(view) && css.zoomed;

  // The image is drawn as soon as it has an address, under a spinner that stays until there is an
  // outcome: its own `onLoad` or `onError` reports that outcome, so it can't wait for it. After a
  // failure the error line takes its place. In the transform, `translate` stands before `scale`,
  // so a pan of 60 moves the picture 60 px at any zoom. Saving gets a copy of the item with the
  // address that was found, since `item.url` may be no more than a name.
  return (
    <Overlay layer="viewer" onClose={onClose}>
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: Escape and a button close it as well */}
      <div
        ref={viewer}
        role="dialog"
        aria-modal="true"
        aria-label={item.fileName || 'Просмотр изображения'}
        tabIndex={-1}
        className={css.viewer}
        data-qel-media-lightbox="true"
        onClick={closeBeside}
        {...handlers.viewerHandlers}
      >
        <LightboxBar
          position={position}
          count={count}
          fileName={item.fileName}
          zoom={zoom}
          onView={setView}
          onDownload={onDownload && (() => onDownload({ ...item, url: picture.address ?? item.url }))}
          isWaiting={!picture.address}
          closeLabel={closeLabel}
          onClose={onClose}
        />

        <div className={css.area} {...handlers.touchHandlers}>
          <div key={identity} className={classes(css.place, lastStep > 0 && css.next, lastStep < 0 && css.previous)}>
            {picture.outcome === 'failed' && (
              <div className={css.error} data-content>
                <ErrorLine onRetry={picture.retry}>Не удалось загрузить изображение</ErrorLine>
              </div>
            )}
            {!picture.outcome && (
              <div className={css.waiting}>
                <Spinner size={32} label="Изображение загружается" />
              </div>
            )}
            {picture.address && picture.outcome !== 'failed' && (
              <img
                src={picture.address}
                alt={excerpt(item.caption || item.fileName || 'Изображение')}
                draggable={false}
                className={classes(css.picture, picture.outcome && 'qel-picture-ground', state)}
                style={{ transform: `translate(${pan.x + swipe}px, ${pan.y}px) scale(${zoom})` }}
                onLoad={() => picture.finish('shown')}
                onError={() => picture.finish('failed')}
                onDoubleClick={() => setView((before) => (isZoomed(before) ? WHOLE_PICTURE : zoomTo(before, 2)))}
                {...handlers.pictureHandlers}
              />
            )}
          </div>
          {canStep && (
            <>
              <button
                type="button"
                className={css.step}
                aria-label="Предыдущее изображение"
                title="Предыдущее (←)"
                onClick={() => step(-1)}
              >
                <Icon of={ChevronLeft} />
              </button>
              <button
                type="button"
                className={css.step}
                aria-label="Следующее изображение"
                title="Следующее (→)"
                onClick={() => step(1)}
              >
                <Icon of={ChevronRight} />
              </button>
            </>
          )}
        </div>

        {(item.caption || item.badgeEmoji) && (
          <p dir="auto" className={css.caption} data-content>
            {item.badgeEmoji && <span aria-hidden="true">{item.badgeEmoji}</span>}
            {item.caption && <LongText key={item.caption} text={item.caption} />}
          </p>
        )}
      </div>
    </Overlay>
  );
}
