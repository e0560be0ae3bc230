import { Maximize, Minimize, PictureInPicture2 } from 'lucide-react';
import { type ComponentProps, type ReactNode, useEffect, useRef } from 'react';
import { classes } from '../../widgets/kit/classes';
import { IconButton } from '../../widgets/kit/IconButton';
import type { MediaPlayerEngine } from '../engine/MediaPlayerEngine';
import { isDownscaled } from '../engine/picture';
import { playsInElement } from '../engine/playerState';
import { useMediaPlayerEngine } from '../engine/useMediaPlayerEngine';
import { drawDownscaledVideo } from './drawDownscaledVideo';
import css from './VideoBox.module.css';

/** The class of a label or a button that lies on the picture. */
export const ON_VIDEO = css.onVideo;

/** The black frame, 16:9 unless its class says otherwise. `Picture` and `EmbedFrame` fill it. */
export function VideoBox({ className, ...attributes }: ComponentProps<'div'>) {
  return <div {...attributes} className={classes(css.video, className)} />;
}

interface PictureProps {
  engine: MediaPlayerEngine;
  /** False while nobody can see it: then no frames are copied. */
  isShown?: boolean;
  /** The name of a `data-qel-` attribute for the canvas. */
  canvasMark?: string;
}

/** The engine's video. At a quality that the source doesn't have, a smaller canvas covers it. */
export function Picture({ engine, isShown = true, canvasMark }: PictureProps) {
  const isInElement = useMediaPlayerEngine(engine, (state) => playsInElement(state.currentTrack));
  const isScaled = useMediaPlayerEngine(engine, isDownscaled) && isInElement && isShown;

  return (
    <>
      <div
        ref={engine.mountPersistentMediaSlot}
        className={classes(css.layer, isScaled && css.covered)}
        hidden={!isInElement}
      />
      {isScaled && <ScaledCanvas engine={engine} canvasMark={canvasMark} />}
    </>
  );
}

function ScaledCanvas({ engine, canvasMark }: PictureProps) {
  const width = useMediaPlayerEngine(engine, (state) => state.effectiveWidth);
  const height = useMediaPlayerEngine(engine, (state) => state.effectiveHeight);
  const source = useMediaPlayerEngine(engine, (state) => state.currentTrack?.src);
  const canvas = useRef<HTMLCanvasElement>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new size clears the canvas, and a new source may be readable
  useEffect(() => {
    if (!canvas.current) return undefined;
    return drawDownscaledVideo(engine.getMediaElement(), canvas.current, () => engine.enableProxyForCurrentTrack());
  }, [engine, width, height, source]);

  return (
    <canvas
      {...(canvasMark && { [canvasMark]: 'true' })}
      ref={canvas}
      className={css.layer}
      width={width}
      height={height}
    />
  );
}

/** Another service's own player. `src` must be an address that `buildEmbedUrl` built. */
export function EmbedFrame({ src, title }: { src: string; title: string }) {
  return (
    <iframe
      key={src}
      className={css.layer}
      src={src}
      title={title || 'Видео'}
      allow="autoplay; encrypted-media; picture-in-picture; fullscreen"
      referrerPolicy="strict-origin-when-cross-origin"
    />
  );
}

/** Fills the frame, for a player that a driver puts there. */
export function VideoLayer(attributes: Pick<ComponentProps<'div'>, 'ref'>) {
  return <div {...attributes} className={css.layer} />;
}

interface VideoToolsProps {
  engine: MediaPlayerEngine;
  isFullscreen: boolean;
  onToggleFullscreen: () => void;
  /** Stand before the two buttons. */
  children?: ReactNode;
}

/** The top right corner of the frame: picture-in-picture and full screen. */
export function VideoTools({ engine, isFullscreen, onToggleFullscreen, children }: VideoToolsProps) {
  const isInElement = useMediaPlayerEngine(engine, (state) => playsInElement(state.currentTrack));
  const detach = () => {
    engine
      .getMediaElement()
      .requestPictureInPicture()
      .catch(() => undefined); // refused: the picture stays where it is
  };

  return (
    <div className={css.tools}>
      {children}
      {isInElement && document.pictureInPictureEnabled && (
        <IconButton
          size="small"
          className={ON_VIDEO}
          icon={PictureInPicture2}
          label="Картинка в картинке"
          onClick={detach}
        />
      )}
      <IconButton
        size="small"
        className={ON_VIDEO}
        icon={isFullscreen ? Minimize : Maximize}
        label={isFullscreen ? 'Выйти из полноэкранного режима' : 'На весь экран'}
        onClick={onToggleFullscreen}
      />
    </div>
  );
}
