/*
 * Keeps the party's video in one tree of elements and moves it between the room, a floating
 * window, native picture-in-picture and hiding by changing classes. useMode derives the place from
 * the stage, screen and party stores, and the rest follows from it: the floating bar, the video
 * tools, the fullscreen controls. YouTube, other embeds and the engine's own picture are layers in
 * the same box. ServerStream adds the way round a YouTube player that fails.
 */
import { useRef } from 'react';
import { useStore } from 'zustand';
import { Button } from '../../../widgets/kit/Button';
import { classes } from '../../../widgets/kit/classes';
import { useMediaPlayerEngine } from '../../engine/useMediaPlayerEngine';
import { useFullscreen } from '../../ui/useFullscreen';
import { EmbedFrame, ON_VIDEO, Picture, VideoBox, VideoLayer, VideoTools } from '../../ui/VideoBox';
import { YouTubeOverlay } from '../../ui/YouTubeOverlay';
import { useParty } from '../useParty';
import { partyEngine, watchParty } from '../watchParty';
import { FloatingBar } from './FloatingBar';
import { FullscreenControls } from './FullscreenControls';
import css from './PartyStage.module.css';
import { partyScreen } from './partyScreen';
import { stagePlace } from './stagePlace';
import { useFloatingWindow } from './useFloatingWindow';
import { useOtherEmbedUrl } from './usePartyPlayback';

/**
 * Except for 'docked', which is replaced by the stage size, these names are also class names in
 * the stylesheet.
 */
type Mode = 'nativePip' | 'docked' | 'floating' | 'hidden';

/** The party's picture. Music has none, and its element plays on in the engine's hidden corner. */
export function PartyStage() {
  const isOpen = useParty(({ party }) => party !== null);
  const isVideo = useMediaPlayerEngine(partyEngine, (state) => state.currentTrack?.kind === 'video');
  // Both must hold, so the stage is unmounted when the party ends or the track is no longer a
  // video, and kept from one video to the next.
  return isOpen && isVideo && <VideoStage />;
}

/**
 * The order of the checks matters. Native picture-in-picture wins over everything, and full screen
 * counts as docked even when the room isn't shown. A shown room without a dock gives 'hidden' and
 * not 'floating'; with the room out of sight, the window floats unless it was collapsed.
 */
function useMode(isFullscreen: boolean): Mode {
  const { dock, nativePipActive } = useStore(stagePlace);
  const isShown = useStore(partyScreen, (screen) => screen.isShown);
  const isCollapsed = useParty((state) => state.floatingCollapsed);
  if (nativePipActive) return 'nativePip';
  if (isFullscreen || (isShown && dock)) return 'docked';
  return isShown || isCollapsed ? 'hidden' : 'floating';
}

/** Every mode is the same elements with other styles: a player's frame that is made anew starts from the beginning. */
function VideoStage() {
  const film = useRef<HTMLDivElement>(null);
  const fullscreen = useFullscreen(partyEngine);
  // The film has to be the fullscreen element or contain it, so that full screen elsewhere on the
  // page doesn't bring up these controls. Before the first mount the ref is null, which makes this
  // false.
  const isFullscreen = fullscreen.isOn && Boolean(film.current?.matches(':fullscreen, :has(:fullscreen)'));
  const mode = useMode(isFullscreen);
  // reloads is the key of the YouTube layer: a new value is the deliberate way to have it mounted
  // again through mountYouTube, which a change of mode must not cause.
  const { size, reloads } = useStore(stagePlace);
  const floating = useFloatingWindow(mode === 'floating');
  const videoId = useParty((state) => state.youTubeVideoId);
  const embedUrl = useOtherEmbedUrl();
  const title = useMediaPlayerEngine(partyEngine, (state) => state.currentTrack?.title ?? '');
  const isDocked = mode === 'docked';

  // A docked stage of size 'mini' takes css.mini, a floating one css.floating. The inline style is
  // given only while floating, or the window's place would stick to the docked stage.
  return (
    <div
      ref={floating.ref}
      className={classes(css[mode === 'docked' ? size : mode], floating.isDragging && css.dragging)}
      {...(mode === 'floating' && { style: floating.style, 'data-qel-wp-floating-pip': 'true' })}
    >
      {mode === 'floating' && <FloatingBar floating={floating} title={title} />}
      <VideoBox ref={film} className={css.film}>
        {videoId && <VideoLayer key={reloads} ref={watchParty.mountYouTube} />}
        {embedUrl && <EmbedFrame src={embedUrl} title={title} />}
        <Picture engine={partyEngine} isShown={mode !== 'hidden'} />
        {videoId && mode !== 'nativePip' && <ServerStream videoId={videoId} isOffered={isDocked} />}
        {isDocked && (
          <VideoTools
            engine={partyEngine}
            isFullscreen={isFullscreen}
            onToggleFullscreen={() => fullscreen.toggle(film.current)}
          />
        )}
        {isDocked && isFullscreen && <FullscreenControls />}
      </VideoBox>
    </div>
  );
}

/**
 * While loading or after an error the overlay covers the picture, whether or not the stage is
 * docked. Otherwise there is just the small button, and only where isOffered allows it.
 */
function ServerStream({ videoId, isOffered }: { videoId: string; isOffered: boolean }) {
  const error = useParty((state) => state.youTubeError);
  const isLoading = useParty((state) => state.youTubeServerLoading);
  // The code is undefined when the member presses the button without any error having come up.
  const load = () => void watchParty.fallBackToServerStream(videoId, error?.code);

  // Loading outranks the error: with both set the message is null, so an old failure isn't shown
  // during a new try.
  if (isLoading || error) {
    return (
      <YouTubeOverlay
        videoId={videoId}
        message={error && !isLoading ? error.message : null}
        data-qel-wp-yt-error="true"
      >
        <Button size="small" look="primary" data-qel-wp-yt-server-btn="true" onClick={load}>
          Попробовать через сервер
        </Button>
      </YouTubeOverlay>
    );
  }
  if (!isOffered) return null;
  return (
    <Button
      size="small"
      className={classes(ON_VIDEO, css.offer)}
      title="Загрузить видеопоток YouTube через сервер (если плеер заблокирован)"
      data-qel-wp-yt-server-btn="true"
      onClick={load}
    >
      Через сервер
    </Button>
  );
}
