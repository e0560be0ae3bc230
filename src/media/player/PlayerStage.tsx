/*
 * Shows what fits the current track: an invitation without one, a cover with a visualizer for
 * audio, a frame for video. The stage itself takes the dropped files and owns what must outlast a
 * single frame: the full screen control and the set of fallbacks tried. The frame then chooses
 * between an embedded player and the engine's own picture, and lays the tools over it.
 */
import { type CSSProperties, useRef, useState } from 'react';
import { classes } from '../../widgets/kit/classes';
import { useFileDrop } from '../../widgets/kit/useFileDrop';
import { useLayoutLock } from '../../widgets/overlays/useLayoutLock';
import type { MediaPlayerEngine } from '../engine/MediaPlayerEngine';
import type { MediaPlayerState, MediaTrack } from '../engine/playerState';
import { useMediaPlayerEngine } from '../engine/useMediaPlayerEngine';
import { Cover, EmptyStage } from '../ui/Cover';
import { QualityChoice } from '../ui/localControls';
import { type Fullscreen, useFullscreen } from '../ui/useFullscreen';
import { EmbedFrame, ON_VIDEO, Picture, VideoBox, VideoTools } from '../ui/VideoBox';
import { Visualizer } from '../ui/Visualizer';
import css from './PlayerStage.module.css';
import { useServerStream } from './useServerStream';
import { ServerStreamButton, YouTubeVideo } from './YouTubeVideo';

/**
 * Also the subtitle of an audio track that names no artist.
 */
const FORMATS = 'Поддерживаются MP3, WAV, OGG, MP4, WebM и ссылки (YouTube, Rutube, VK, Vimeo)';

/** The film, the record or the empty screen. Each of them takes dropped files. */
export function PlayerStage({ engine, compact }: { engine: MediaPlayerEngine; compact: boolean }) {
  const track = useMediaPlayerEngine(engine, (state) => state.currentTrack);
  // A tablet is turned to see the video larger, not to leave it.
  useLayoutLock(track !== null);
  const drop = useFileDrop(true, (files) => engine.addFiles(files));
  const fullscreen = useFullscreen(engine);
  // One set for as long as the stage is mounted, changed in place without a redraw. It can't live
  // in the frame, which goes away when an audio track comes between two videos and would forget
  // what was tried.
  const [fallbackTried] = useState(() => new Set<string>());
  const invitation = compact
    ? 'Выберите аудио/видео с устройства или вставьте ссылку'
    : 'Перетащите аудио/видео или выберите файлы';

  // The drop handlers sit on the wrapper, so they work whichever of the three children is shown.
  return (
    <div {...drop.handlers} className={classes(css.stage, compact && css.compact, drop.isOver && css.dragging)}>
      {!track && (
        <EmptyStage
          compact={compact}
          className={classes(css.card, css.invitation)}
          title={invitation}
          subtitle={FORMATS}
        />
      )}
      {track?.kind === 'audio' && (
        <Cover compact={compact} className={css.card} title={track.title} subtitle={track.artist || FORMATS}>
          <Visualizer engine={engine} />
        </Cover>
      )}
      {track?.kind === 'video' && (
        <VideoFrame engine={engine} track={track} fullscreen={fullscreen} fallbackTried={fallbackTried} />
      )}
    </div>
  );
}

interface VideoFrameProps {
  engine: MediaPlayerEngine;
  track: MediaTrack;
  fullscreen: Fullscreen;
  fallbackTried: Set<string>;
}

/** One element for all videos in a row, or full screen would end with each of them. */
function VideoFrame({ engine, track, fullscreen, fallbackTried }: VideoFrameProps) {
  // The selectors return a number and a string, so equal sizes give equal values.
  const ratio = useMediaPlayerEngine(engine, aspectRatio);
  const resolution = useMediaPlayerEngine(engine, resolutionText);
  // The whole box goes full screen, which takes the tools and the badge along with the picture.
  const frame = useRef<HTMLDivElement>(null);
  // Set only while the track is embedded from YouTube. A track with another embed address gets the
  // plain frame, and one without an address has the picture alone.
  const videoId = track.embedProvider === 'youtube' && track.embedUrl ? track.youtubeVideoId : undefined;
  // Called for each video, since a hook can't depend on the kind of track; its result is used only
  // with a videoId.
  const stream = useServerStream(engine, track.id, fallbackTried);

  // The box has no key and stays from video to video, while YouTube's player is keyed by the track
  // and is mounted anew for each.
  return (
    <div className={css.screen}>
      <VideoBox
        ref={frame}
        className={css.film}
        style={{ '--ratio': ratio } as CSSProperties}
        data-qel-dev-player-video-frame={track.embedUrl ? 'embed' : 'native'}
      >
        <Picture engine={engine} canvasMark="data-qel-dev-player-scaled-canvas" />
        {videoId && <YouTubeVideo key={track.id} engine={engine} track={track} videoId={videoId} stream={stream} />}
        {!videoId && track.embedUrl && <EmbedFrame src={track.embedUrl} title={track.title} />}
        <VideoTools
          engine={engine}
          isFullscreen={fullscreen.isOn}
          onToggleFullscreen={() => fullscreen.toggle(frame.current)}
        >
          {resolution && (
            <span className={classes(ON_VIDEO, css.badge)} data-qel-dev-player-res-badge="true">
              {resolution}
            </span>
          )}
          <QualityChoice engine={engine} className={ON_VIDEO} />
          {videoId && <ServerStreamButton videoId={videoId} stream={stream} />}
        </VideoTools>
      </VideoBox>
    </div>
  );
}

/**
 * 1920 by 800 gives 2.4. Until both sizes are known it is 16:9, which also avoids dividing by
 * zero.
 */
function aspectRatio({ videoWidth, videoHeight }: MediaPlayerState): number {
  return videoWidth > 0 && videoHeight > 0 ? videoWidth / videoHeight : 16 / 9;
}

/**
 * 1280 by 720 gives "1280×720" on automatic quality; a chosen quality is added after a dot. An
 * empty text hides the badge.
 */
function resolutionText({ effectiveWidth, effectiveHeight, selectedQuality }: MediaPlayerState): string {
  if (effectiveWidth <= 0 || effectiveHeight <= 0) return '';
  return `${effectiveWidth}×${effectiveHeight}${selectedQuality === 'auto' ? '' : ` • ${selectedQuality}`}`;
}
