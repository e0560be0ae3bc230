import { Maximize2, Monitor, Video } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { enterVideoFullscreen, exitVideoFullscreen } from '../../core/native/fullscreen';
import { classes } from '../../widgets/kit/classes';
import { Icon } from '../../widgets/kit/Icon';
import type { VideoKind } from '../manager/video/remoteVideos';
import css from './VoiceVideoTile.module.css';

interface VoiceVideoTileProps {
  stream: MediaStream;
  /** Whose picture it is. */
  label: string;
  badge: string;
  kind: VideoKind;
  /** One's own picture. The layout finds it by `data-own`, and keeps it small. */
  own?: boolean;
  mirrored?: boolean;
  /** The attribute that carries the tile's kind. */
  mark: `data-qel-${string}`;
}

/**
 * A camera or a screen. Always muted: a screen's sound is played with the voices, where volume and deafen apply.
 * The layout sets `--video-tile-max-height`; `--video-tile-button-opacity: 0` hides the button until hover or focus.
 */
export function VoiceVideoTile({ stream, label, badge, kind, own, mirrored, mark }: VoiceVideoTileProps) {
  const tile = useRef<HTMLDivElement>(null);
  const video = useRef<HTMLVideoElement>(null);

  useEffect(() => {
    const { current } = video;
    if (!current) return undefined;
    const play = () => void current.play().catch(() => undefined);
    current.srcObject = stream;
    play();
    // iPhones pause it when it leaves full screen.
    current.addEventListener('webkitendfullscreen', play);
    return () => {
      current.removeEventListener('webkitendfullscreen', play);
      current.srcObject = null;
    };
  }, [stream]);

  const toggleFullscreen = () =>
    document.fullscreenElement ? exitVideoFullscreen() : enterVideoFullscreen(tile.current, kind === 'screen');

  return (
    <div
      ref={tile}
      className={classes(css.tile, css[kind], mirrored && css.mirrored)}
      data-own={own}
      {...{ [mark]: kind }}
    >
      <video ref={video} muted playsInline autoPlay />
      <span className={css.label}>
        <Icon of={kind === 'screen' ? Monitor : Video} size={16} />
        <b dir="auto">{label}</b> <span>• {badge}</span>
      </span>
      <button
        type="button"
        className={css.full}
        aria-label="На весь экран"
        title="На весь экран"
        onClick={toggleFullscreen}
      >
        <Icon of={Maximize2} size={16} />
      </button>
    </div>
  );
}
