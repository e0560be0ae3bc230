import { Download } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import type { Message } from '../../../../protocol/records';
import { syncFullscreenOrientation } from '../../../core/native/fullscreen';
import { Button } from '../../../widgets/kit/Button';
import { ErrorLine } from '../../../widgets/kit/ErrorLine';
import type { Attachments } from '../../files/attachments';
import type { AttachmentView } from '../useAttachment';
import css from './ChatVideo.module.css';
import { FileState } from './FileState';
import { placeFor } from './pictureFrame';
import { useMediaTurn } from './useMediaTurn';

interface MobileChatVideoProps {
  message: Message;
  file: AttachmentView;
  sizes: Attachments['sizes'];
  /** Takes the place that its parent gives, instead of the film's own shape. */
  fillsParent?: boolean;
  onDownload: () => void;
}

/** A film that plays in its message. In full screen the phone turns with it. */
export function MobileChatVideo({ message, file, sizes, fillsParent, onDownload }: MobileChatVideoProps) {
  const player = useRef<HTMLVideoElement>(null);
  const [size, setSize] = useState(() => sizes.get(message.id));
  const url = file.phase === 'ready' ? file.url : undefined;
  const [brokenUrl, setBrokenUrl] = useState<string>();
  const takeTurn = useMediaTurn(player, message.id);
  useFullscreenOrientation(player, url);

  const measure = () => {
    const { videoWidth: width = 0, videoHeight: height = 0 } = player.current ?? {};
    if (!width || !height) return;
    sizes.set(message.id, { width, height });
    setSize({ width, height });
  };

  if (url && url === brokenUrl) {
    return (
      <div className={css.broken}>
        <ErrorLine>Не удалось воспроизвести видео в плеере</ErrorLine>
        <Button size="small" icon={Download} onClick={onDownload}>
          Скачать
        </Button>
      </div>
    );
  }
  return (
    <div className={css.frame} style={fillsParent ? { width: '100%', height: '100%' } : placeFor(size)}>
      {url ? (
        // biome-ignore lint/a11y/useMediaCaption: somebody's film
        <video
          ref={player}
          src={url}
          controls
          playsInline
          preload="metadata"
          onLoadedMetadata={measure}
          onPlay={takeTurn}
          onError={() => setBrokenUrl(url)}
        />
      ) : (
        <FileState file={file} />
      )}
    </div>
  );
}

/** `url` tells when another film stands in the player. */
function useFullscreenOrientation(player: React.RefObject<HTMLVideoElement | null>, url: string | undefined): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the player comes and goes with its film
  useEffect(() => {
    const video = player.current;
    if (!video) return undefined;
    const listening = new AbortController();
    let isFull = false;
    const change = (next: boolean) => {
      if (next === isFull) return;
      isFull = next;
      syncFullscreenOrientation(next, video.videoWidth >= video.videoHeight);
    };
    const look = () => {
      const { fullscreenElement, webkitFullscreenElement } = document as Document & {
        webkitFullscreenElement?: Element;
      };
      change((fullscreenElement ?? webkitFullscreenElement) === video);
    };
    const on = (place: EventTarget, event: string, run: () => void) =>
      place.addEventListener(event, run, { signal: listening.signal });
    on(document, 'fullscreenchange', look);
    on(document, 'webkitfullscreenchange', look);
    on(video, 'webkitbeginfullscreen', () => change(true));
    on(video, 'webkitendfullscreen', () => change(false));
    return () => {
      listening.abort();
      change(false);
    };
  }, [player, url]);
}
