/*
 * Draws a filled slot as a button with the picture, an optional canvas above it, a caption and a
 * badge, and puts the delete button beside it. The picture is always tried first; once the GIF
 * group reports the slot as synced, the two layers swap visibility. The look of the frame comes
 * from the border preset, adapted to the layout by `frameOf`.
 */
import { ImageOff, Trash2 } from 'lucide-react';
import { type CSSProperties, useCallback, useState } from 'react';
import { BoundedImage } from '../../../widgets/kit/BoundedImage';
import { classes } from '../../../widgets/kit/classes';
import { Icon } from '../../../widgets/kit/Icon';
import type { SyncedGifBinding } from '../../gif/playback/useSyncedGifGroup';
import { getGalleryTileBadgePreset, getGalleryTileBorderPreset } from '../../style/lookups';
import type { ProfileStyle } from '../../style/profileStyle';
import { GlassButton } from '../GlassButton';
import { usePictureUrl } from '../usePictureUrl';
import { Cell, type CellProps } from './Cell';
import css from './GalleryTile.module.css';
import { joinsTiles } from './geometry';

/** One picture in its frame, with caption and badge. With `gifs`, its group draws it. */
export function GalleryTile({ gifs, ...cell }: CellProps & { gifs: SyncedGifBinding | undefined }) {
  const { slot } = cell;
  const { slots, style, editable, actions } = cell.gallery;
  const { onGalleryClick, onDeleteGalleryMedia } = actions;
  // Two forms of the address are kept: deletion needs the stored one to find the entry, loading
  // and opening need the resolved one. If the latter is empty, the tile shows an icon and cannot
  // be opened, but can still be deleted.
  const stored = slots[slot] ?? '';
  const src = usePictureUrl()(stored);
  // Nothing sets this back to false. A retry needs a new mount, which the callers cause by putting
  // the address into the key.
  const [hasFailed, setFailed] = useState(false);
  // A caption of spaces becomes empty, so it draws no line and the general label is used.
  const caption = style.galleryTileCaptions[slot]?.trim();
  const label = caption || 'Фото профиля';
  const badge = getGalleryTileBadgePreset(style.galleryTileBadges[slot]);
  const frame = frameOf(style);

  // The delete button is a sibling of the frame, because buttons cannot be nested and a click on
  // it would also open the picture.
  return (
    <Cell {...cell} className={css.tile} style={frame.wrapperStyle}>
      <button
        type="button"
        className={classes(css.frame, frame.className, caption && css.captioned, badge.emoji && css.badged)}
        style={frame.style}
        aria-label={label}
        disabled={!src || !onGalleryClick}
        onClick={() => onGalleryClick?.(src, slot)}
      >
        <span className={css.window}>
          {src && !hasFailed ? (
            <BoundedImage
              src={src}
              alt={label}
              className={classes(css.picture, gifs?.syncedSlots.has(slot) && css.hidden)}
              loading="lazy"
              draggable={false}
              onError={() => setFailed(true)}
              onTooLarge={() => setFailed(true)}
            />
          ) : (
            <Icon of={ImageOff} className={css.missing} />
          )}
          {gifs && <GifCanvas slot={slot} gifs={gifs} />}
        </span>
        {caption && (
          <span dir="auto" className={css.caption} title={caption} data-qel-tile-caption="true">
            {caption}
          </span>
        )}
        {badge.emoji && (
          <span className={classes(css.badge, badge.pillClass)} title={badge.name} data-qel-tile-badge={badge.id}>
            {badge.emoji}
          </span>
        )}
      </button>
      {editable && onDeleteGalleryMedia && (
        <GlassButton
          icon={Trash2}
          title="Удалить фото"
          className={css.delete}
          onClick={() => onDeleteGalleryMedia(stored)}
        />
      )}
    </Cell>
  );
}

function GifCanvas({ slot, gifs: { registerCanvas, syncedSlots } }: { slot: number; gifs: SyncedGifBinding }) {
  // React calls a changed ref callback with null and then with the element again. A new function
  // on each render would therefore unregister and register the canvas every time.
  const register = useCallback(
    (canvas: HTMLCanvasElement | null) => registerCanvas(slot, canvas),
    [registerCanvas, slot],
  );
  // The canvas exists before it is synced, since the group needs it to draw on, and stays hidden
  // until then.
  const isSynced = syncedSlots.has(slot);
  return (
    <canvas
      ref={register}
      className={classes(css.picture, !isSynced && css.hidden)}
      data-qel-gif-sync-canvas="true"
      data-qel-gif-synced={isSynced}
    />
  );
}

/**
 * `className` and `style` go to the button, `wrapperStyle` to the cell around it.
 */
interface TileFrame {
  className: string | undefined;
  style?: CSSProperties;
  wrapperStyle?: CSSProperties;
}

/**
 * The order of the cases matters. Joined tiles drop the border preset altogether, and a polaroid
 * border ignores the layout. Otherwise `sharp` gets a backing without a shadow, and `glass` a
 * shadow without a backing.
 */
function frameOf(style: ProfileStyle): TileFrame {
  if (joinsTiles(style)) return { className: classes(css.backed, css.joined) };

  const border = getGalleryTileBorderPreset(style.galleryTileBorder);
  const withLook = (...looks: (string | false | undefined)[]) => ({
    ...border,
    className: classes(border.className, ...looks),
  });
  if (border.isPolaroid) return withLook(css.print);

  const backing = border.id !== 'glass' && border.id !== 'cyber-cut' && css.backed;
  if (style.galleryLayout !== 'polaroid-wall') return withLook(backing, border.id !== 'sharp' && css.shadow);
  // On the wall, `rounded` is replaced by a light print and loses the styles of its preset, while
  // other borders keep theirs and gain the print and margins.
  return border.id === 'rounded'
    ? { className: classes(css.print, css.wallMargins, css.lightPrint) }
    : withLook(backing, css.print, css.wallMargins);
}
