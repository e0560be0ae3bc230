/*
 * Draws a sticker as a picture, a vector animation or a looping film, according to its kind.
 * StickerMedia finds the kind and keys StickerFile by it and the address; StickerFile picks the
 * element and holds the failure state. Both moving kinds take their play state from
 * useStickerPlayback and apply it in effects. Load errors and oversized pictures end in one
 * onError, which swaps in the placeholder and tells the parent.
 */
import { Sticker } from 'lucide-react';
import { type CSSProperties, type MouseEventHandler, useEffect, useEffectEvent, useRef, useState } from 'react';
import { MAX_SHOWN_PIXELS } from '../../../protocol/limits';
import { getStickerKind, type StickerKind } from '../../core/session/stickerMessage';
import { BoundedImage } from '../../widgets/kit/BoundedImage';
import { classes } from '../../widgets/kit/classes';
import { endLargeFilm } from '../../widgets/kit/endLargeFilm';
import { Icon } from '../../widgets/kit/Icon';
import { nextFreeFrame } from './frameQueue';
import type { StickerAnimation } from './player';
import css from './StickerMedia.module.css';
import { useStickerPlayback } from './useStickerPlayback';

/** A sticker's film has 512 × 512. A few in full HD would hold up every typed letter. */
const MAX_FILM_PIXELS = 1024 * 1024;

export interface StickerMediaProps {
  src?: string | null;
  mimeType?: string | null;
  /** A name or an address that tells the kind; `src` by default. */
  fileName?: string | null;
  alt?: string;
  title?: string;
  /** Without a size of its own the sticker fills its parent. */
  className?: string;
  style?: CSSProperties;
  autoPlay?: boolean;
  playOnHover?: boolean;
  loading?: 'lazy' | 'eager';
  draggable?: boolean;
  onClick?: MouseEventHandler;
  /** The placeholder has taken the sticker's place. */
  onError?: () => void;
}

/** Shows any sticker. For one of a pack take `PackSticker`, which also gets its address signed. */
export function StickerMedia(props: StickerMediaProps) {
  // An empty fileName also falls back to src, because of the || operator.
  const kind = getStickerKind(props.mimeType, props.fileName || props.src);
  // Another file starts afresh, also after a failure.
  return <StickerFile key={`${kind} ${props.src}`} kind={kind} {...props} />;
}

function StickerFile({
  kind,
  src,
  alt = 'Стикер',
  title,
  className,
  style,
  autoPlay = true,
  playOnHover = false,
  loading = 'lazy',
  draggable = false,
  onClick,
  onError: reportError,
}: StickerMediaProps & { kind: StickerKind }) {
  const [hasFailed, setFailed] = useState(false);
  const onError = () => {
    setFailed(true);
    reportError?.();
  };
  // Shared by all variants, the placeholder included, so a failed sticker keeps its size, title
  // and click handler.
  const box = { 'data-qel-sticker-kind': kind, className: classes(css.sticker, className), style, title, onClick };

  // A missing src shows the placeholder without calling onError; only a real failure is reported.
  if (hasFailed || !src) {
    return (
      <span {...box} role="img" aria-label={alt} className={classes(box.className, css.placeholder)}>
        <Icon of={Sticker} />
      </span>
    );
  }
  if (kind === 'image') {
    const picture = { src, alt, loading, draggable, onError };
    return <BoundedImage {...box} {...picture} decoding="async" maxPixels={MAX_SHOWN_PIXELS} onTooLarge={onError} />;
  }
  // The kind is part of the key, so this choice can't change while the component is mounted.
  const Moving = kind === 'tgs' ? VectorSticker : VideoSticker;
  return <Moving {...{ box, src, alt, autoPlay, playOnHover, loading, draggable, onError }} />;
}

interface MovingProps
  extends Required<Pick<StickerMediaProps, 'alt' | 'autoPlay' | 'playOnHover' | 'loading' | 'draggable'>> {
  box: Pick<StickerMediaProps, 'className' | 'style' | 'title' | 'onClick'>;
  src: string;
  onError: () => void;
}

function VectorSticker({ box, src, alt, autoPlay, playOnHover, loading, onError }: MovingProps) {
  const element = useRef<HTMLSpanElement>(null);
  const { isPlaying, wasSeen, hoverHandlers } = useStickerPlayback(element, autoPlay, playOnHover);
  const [animation, setAnimation] = useState<StickerAnimation | null>(null);
  // Stays true once the sticker has been seen: scrolling away pauses the animation but doesn't
  // destroy it.
  const shouldLoad = wasSeen || loading === 'eager';
  // StickerFile makes a new onError on each render. As a dependency of the loading effect it would
  // tear down and rebuild the animation every time; an effect event calls the latest one instead.
  const fail = useEffectEvent(onError);

  useEffect(() => {
    const container = element.current;
    if (!shouldLoad || !container) return undefined;
    const run = new AbortController();
    let created: StickerAnimation | undefined;
    const load = async () => {
      // The player is imported on demand, so pages without vector stickers don't load it, and it
      // arrives in parallel with the data.
      const [{ createAnimation }, data] = await Promise.all([
        import('./player'),
        import('./tgsData').then(({ loadTgsAnimationData }) => loadTgsAnimationData(src)),
      ]);
      // The wait must reject once the run is aborted. The cleanup has already passed by then, and
      // an animation created later would never be destroyed.
      await nextFreeFrame(run.signal);
      created = createAnimation(container, data, fail);
      setAnimation(created);
    };
    // Errors after an abort belong to a sticker that is gone or reloading, and must not bring up
    // the placeholder.
    load().catch(() => run.signal.aborted || fail());
    return () => {
      run.abort();
      created?.destroy();
      setAnimation(null);
    };
  }, [src, shouldLoad]);

  // Runs again when the animation arrives, since isPlaying may have settled while it was loading.
  // React takes an effect's return value for a cleanup, so setPlaying must return nothing.
  useEffect(() => animation?.setPlaying(isPlaying), [animation, isPlaying]);

  const role = box.onClick ? 'button' : 'img';
  return <span ref={element} {...box} {...hoverHandlers} {...{ role, 'aria-label': alt }} />;
}

function VideoSticker({ box, src, alt, autoPlay, playOnHover, loading, draggable, onError }: MovingProps) {
  const element = useRef<HTMLVideoElement>(null);
  const { isPlaying, hoverHandlers } = useStickerPlayback(element, autoPlay, playOnHover);
  const [isTooLarge, setTooLarge] = useState(false);

  useEffect(() => {
    const video = element.current;
    if (!video) return;
    // A browser that refuses to play leaves the first frame standing.
    if (isPlaying && !isTooLarge) return void video.play().catch(() => undefined);
    video.pause();
    // A hover-only film goes back to its start, while one that plays by itself resumes where it
    // was paused.
    if (!autoPlay && video.currentTime > 0) video.currentTime = 0;
  }, [isPlaying, isTooLarge, autoPlay]);

  return (
    <video
      ref={element}
      {...box}
      {...hoverHandlers}
      src={src}
      aria-label={alt}
      loop
      muted
      playsInline
      disablePictureInPicture
      preload={loading === 'eager' ? 'auto' : 'metadata'}
      draggable={draggable}
      onLoadedMetadata={({ currentTarget: film }) => {
        // A film beyond the limit for shown pixels is ended here, so the milder check below is
        // skipped.
        if (endLargeFilm(film, MAX_SHOWN_PIXELS)) return;
        // A film of 512 × 512 has 262,144 pixels and plays. One of 1920 × 1080 has 2,073,600, over
        // the limit of 1,048,576, and the effect above keeps it paused.
        setTooLarge(film.videoWidth * film.videoHeight > MAX_FILM_PIXELS);
      }}
      onError={onError}
    />
  );
}
