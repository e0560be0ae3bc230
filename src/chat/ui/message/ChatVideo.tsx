/*
 * Plays a message's video inline, or shows in its place a button for a very large film, an error
 * with a download button, or the file's loading state. The metadata decides first: a film over the
 * pixel limit is taken off the page until a tap, and any other passes its size to the frame. The
 * marks for broken, large and wanted hold URLs, so they lapse when the file gets a new one. A
 * separate effect follows full screen for the element of the current URL.
 */
import { Download, Play } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import type { Message } from '../../../../protocol/records';
import { syncFullscreenOrientation } from '../../../core/native/fullscreen';
import { excerptFileName } from '../../../core/tools/excerpt';
import { Button } from '../../../widgets/kit/Button';
import { ErrorLine } from '../../../widgets/kit/ErrorLine';
import { endLargeFilm } from '../../../widgets/kit/endLargeFilm';
import type { PictureSizes } from '../../files/pictureSizes';
import type { AttachmentView } from '../useAttachment';
import { useMessagePolicy } from '../useChat';
import css from './ChatVideo.module.css';
import { FileState } from './FileState';
import { useExclusivePlayback } from './useExclusivePlayback';
import { useMediaFrame } from './useMediaFrame';

/** 4K, as most phones film at best. A larger one shows after a tap. */
const MAX_FILM_PIXELS = 4096 * 2304;

interface ChatVideoProps {
  message: Message;
  file: AttachmentView;
  sizes: PictureSizes;
  /** Takes its parent's size instead of the video's own shape. */
  fillsParent?: boolean;
  onDownload: () => void;
}

/** An inline video player. In full screen a phone rotates to the video's orientation. */
export function ChatVideo({ message, file, sizes, fillsParent, onDownload }: ChatVideoProps) {
  const player = useRef<HTMLVideoElement>(null);
  const policy = useMessagePolicy();
  const frame = useMediaFrame(sizes, message);
  const url = file.phase === 'ready' ? file.url : undefined;
  const [brokenUrl, setBrokenUrl] = useState<string>();
  const [largeUrl, setLargeUrl] = useState<string>();
  const [wantedUrl, setWantedUrl] = useState<string>();
  const pauseOthers = useExclusivePlayback(player, message.id);
  useFullscreenOrientation(player, url);

  const measure = () => {
    // The wanted check comes first, so a film the user asked for is never ended again. The limit
    // is 4096 × 2304 = 9,437,184 pixels. An ended film returns early and leaves the frame's size
    // alone.
    if (player.current && url !== wantedUrl && endLargeFilm(player.current, MAX_FILM_PIXELS)) {
      setLargeUrl(url);
      return;
    }
    // The defaults cover a player that is already gone. A zero side, as in a file with sound only,
    // gives no shape and is not stored.
    const { videoWidth: width = 0, videoHeight: height = 0 } = player.current ?? {};
    if (width && height) frame.setSize({ width, height });
  };

  const showLarge = () => {
    setWantedUrl(url);
    // One URL can carry both marks. If the broken one stayed, the tap would lead to the error
    // instead of the player.
    setBrokenUrl(undefined);
  };

  // Stands before the broken check, so a film that was ended and also reported an error still
  // offers the tap.
  if (url && url === largeUrl && url !== wantedUrl) {
    return (
      <Button size="small" icon={Play} onClick={showLarge}>
        Показать большое видео
      </Button>
    );
  }
  if (url && url === brokenUrl) {
    return (
      <div className={css.broken}>
        <ErrorLine>{policy.videoNotPlayable(excerptFileName(message.fileName))}</ErrorLine>
        <Button size="small" icon={Download} onClick={onDownload}>
          Скачать
        </Button>
      </div>
    );
  }
  return (
    <div className={css.frame} style={fillsParent ? { width: '100%', height: '100%' } : frame.style} data-media-frame>
      {url ? (
        // biome-ignore lint/a11y/useMediaCaption: a user's video has no captions
        <video
          ref={player}
          src={url}
          aria-label={excerptFileName(message.fileName) || 'Видео'}
          controls
          playsInline
          preload="metadata"
          onLoadedMetadata={measure}
          onPlay={pauseOthers}
          onError={() => setBrokenUrl(url)}
        />
      ) : (
        <FileState message={message} file={file} />
      )}
    </div>
  );
}

/** A new `url` means a new video element. */
function useFullscreenOrientation(player: React.RefObject<HTMLVideoElement | null>, url: string | undefined): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the player comes and goes with its URL
  useEffect(() => {
    // Kept in a constant because the ref may be empty or hold another element by the time the
    // cleanup runs.
    const video = player.current;
    if (!video) return undefined;
    const listening = new AbortController();
    let isFull = false;
    const change = (next: boolean) => {
      // A browser may report one change through several of the events below. Only a real change of
      // state goes further.
      if (next === isFull) return;
      isFull = next;
      // The flag is true for landscape: 1920 × 1080 gives true, 1080 × 1920 false, and a square
      // counts as landscape.
      syncFullscreenOrientation(next, video.videoWidth >= video.videoHeight);
    };
    const onFullscreenChange = () => {
      const { fullscreenElement, webkitFullscreenElement } = document as Document & {
        webkitFullscreenElement?: Element;
      };
      // Another element in full screen compares as false, so only this video turns the screen.
      change((fullscreenElement ?? webkitFullscreenElement) === video);
    };
    const on = (target: EventTarget, event: string, run: () => void) =>
      target.addEventListener(event, run, { signal: listening.signal });
    on(document, 'fullscreenchange', onFullscreenChange);
    on(document, 'webkitfullscreenchange', onFullscreenChange);
    // Safari on iPhone opens its own player for a video and reports it on the element, not on the
    // document.
    on(video, 'webkitbeginfullscreen', () => change(true));
    on(video, 'webkitendfullscreen', () => change(false));
    return () => {
      // One abort removes all four listeners. The call after it undoes the rotation if the video
      // goes away in full screen, and does nothing otherwise.
      listening.abort();
      change(false);
    };
  }, [player, url]);
}
