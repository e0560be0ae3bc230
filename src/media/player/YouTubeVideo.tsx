/*
 * Puts YouTube's player into a layer of the video frame and connects it to the engine and to the
 * server stream. An effect owns the driver, whose events come back through one handler: errors go
 * to the stream, titles and lengths into the track, and a start of play to the other media on the
 * page. While the stream holds an attempt, an overlay shows its message and offers another try.
 */
import { useEffect, useEffectEvent, useRef } from 'react';
import { Button } from '../../widgets/kit/Button';
import { announceMedia, onMediaEvent } from '../../widgets/messages/voice/mediaEvents';
import type { MediaPlayerEngine } from '../engine/MediaPlayerEngine';
import type { MediaTrack } from '../engine/playerState';
import { SHARED_PLAYER_MEDIA_ID } from '../engine/sharedPlayer';
import { lacksTitle } from '../engine/tracks';
import { useMediaPlayerEngine } from '../engine/useMediaPlayerEngine';
import { GhostButton } from '../ui/GhostButton';
import { ON_VIDEO, VideoLayer } from '../ui/VideoBox';
import { YouTubeOverlay } from '../ui/YouTubeOverlay';
import { createBridgeDriver } from '../youtube/bridgeDriver';
import { PLAYER_STATE, type YouTubeEvent, type YouTubeStatus } from '../youtube/driver';
import type { ServerStream } from './useServerStream';

/**
 * Give the video and the button the same `stream`: a request started from either then shows in the
 * overlay and disables the button.
 */
interface ServerStreamProps {
  videoId: string;
  stream: ServerStream;
}

interface YouTubeVideoProps extends ServerStreamProps {
  engine: MediaPlayerEngine;
  track: MediaTrack;
}

/** YouTube's player with its own controls. Another quality loads it anew. */
export function YouTubeVideo({ engine, track, videoId, stream }: YouTubeVideoProps) {
  const quality = useMediaPlayerEngine(engine, (state) => state.selectedQuality);
  const host = useRef<HTMLDivElement>(null);
  const { attempt } = stream;

  // An effect event reads the newest track without being a dependency. The handler below changes
  // the title itself, so a title among the dependencies would tear the player down and load it
  // again.
  const getTitle = useEffectEvent(() => track.title || 'Видео');
  const onEvent = useEffectEvent((event: YouTubeEvent) => {
    if (event.event === 'error') stream.handlePlayerError(videoId, event.code);
    else if (event.event !== 'timeupdate' && event.title) {
      // Time updates and events without a title leave the track alone.
      engine.updateTrackById(track.id, (entry) => withStatus(entry, event));
    }
    // The engine doesn't know what this player does.
    const isPlaying = event.event === 'stateChange' && event.state === PLAYER_STATE.playing;
    // Sent under the shared player's id, by which the listener below knows its own announcement.
    if (isPlaying) announceMedia('qel:media-play', SHARED_PLAYER_MEDIA_ID);
  });

  useEffect(() => {
    if (!host.current) return undefined;
    const driver = createBridgeDriver(host.current, { videoId, quality, autoplay: true, title: getTitle(), onEvent });
    const listening = new AbortController();
    // Other media starting to play pauses this video. Without the id check the video would pause
    // itself as soon as it announced its own start.
    onMediaEvent('qel:media-play', (id) => id !== SHARED_PLAYER_MEDIA_ID && driver.pause(), listening.signal);
    // Listening ends first, so no announcement can reach a destroyed driver.
    return () => {
      listening.abort();
      driver.destroy();
    };
  }, [videoId, quality]);

  return (
    <>
      <VideoLayer ref={host} />
      {attempt && (
        <YouTubeOverlay videoId={videoId} message={attempt.message} data-qel-player-yt-overlay="true">
          <Button
            size="small"
            look="primary"
            data-qel-player-yt-retry="true"
            onClick={() => stream.resolve(videoId, attempt.code)}
          >
            Повторить через сервер
          </Button>
        </YouTubeOverlay>
      )}
    </>
  );
}

/**
 * Disabled only while the server is being asked, when the message is null. With no attempt the
 * comparison sees undefined, so the button works. It passes no code, so a refusal shows the
 * server's reason alone.
 */
export function ServerStreamButton({ videoId, stream }: ServerStreamProps) {
  return (
    <GhostButton
      className={ON_VIDEO}
      title="Загрузить поток YouTube через сервер (если встроенный плеер заблокирован)"
      disabled={stream.attempt?.message === null}
      data-qel-player-yt-server-btn="true"
      onClick={() => stream.resolve(videoId)}
    >
      Через сервер
    </GhostButton>
  );
}

/**
 * Fills gaps without losing what is known: a title is replaced only if the track lacks one, an
 * empty author keeps the artist, and a duration of 0 keeps the old one, or 0 if there was none.
 */
function withStatus(track: MediaTrack, { title, author, duration }: YouTubeStatus): MediaTrack {
  return {
    ...track,
    title: lacksTitle(track) ? title : track.title,
    artist: author || track.artist,
    duration: duration > 0 ? duration : (track.duration ?? 0),
  };
}
