/*
 * Creates a player through YouTube's script, inside an area of its own in the container. The
 * script loads asynchronously, so the driver is returned at once and its commands do nothing until
 * the player reports ready. From then on a timer reports progress, and each report is built from
 * the player's current values and passed through the shared reader. If the script can't be had, a
 * plain embed fills the area.
 */
import { buildEmbedUrl, EMBED_ORIGINS } from '../../../protocol/media/links';
import { readNumber } from '../../../protocol/untrusted';
import { getSafeYouTubeOrigin } from './addresses';
import { type CreateYouTubeDriver, readYouTubeEvent, type YouTubeEvent } from './driver';
import { createFrame, prepareFrame } from './frame';
import { loadYouTubeIframeApi, type YouTubeApi, type YouTubePlayer } from './playerScript';

const PROGRESS_INTERVAL_MS = 500;

/** Runs YouTube's player script in our own page. */
export const createScriptDriver: CreateYouTubeDriver = (container, { videoId, autoplay, title, quality, onEvent }) => {
  const area = document.createElement('div');
  area.style.cssText = 'width:100%;height:100%';
  container.append(area);
  let player: YouTubePlayer | undefined;
  let poller: ReturnType<typeof setInterval> | undefined;
  let isReady = false;
  let isDestroyed = false;

  /** The player isn't ours, and throws when its frame is gone. */
  function withPlayer<Result>(use: (player: YouTubePlayer) => Result): Result | undefined {
    try {
      // Before "ready" the player object may exist without its operations, so both conditions are
      // needed.
      return player && isReady ? use(player) : undefined;
    } catch {
      return undefined;
    }
  }

  function report(name: YouTubeEvent['event'], fields: object = {}): void {
    const status = withPlayer((ready) => ({
      ...(name !== 'timeupdate' && ready.getVideoData()),
      state: ready.getPlayerState(),
      currentTime: ready.getCurrentTime(),
      duration: ready.getDuration(),
    }));
    // Later fields win: after a seek to 30 the event says 30, even if the player still gives the
    // old time. Before "ready" there is no status, yet an error still gets through with its code.
    const event = readYouTubeEvent({ ...status, ...fields, event: name });
    if (event && !isDestroyed) onEvent(event);
  }

  function handleReady(): void {
    // A late "ready" must not start a timer that destroy() has already had its chance to clear.
    if (isDestroyed) return;
    isReady = true;
    poller ??= setInterval(() => report('timeupdate'), PROGRESS_INTERVAL_MS);
    report('ready');
  }

  function createPlayer({ Player }: YouTubeApi): void {
    const origin = getSafeYouTubeOrigin();
    const playerVars = { rel: 0, modestbranding: 1, playsinline: 1, enablejsapi: 1, autoplay: Number(autoplay) };
    // The player replaces the element it is given, so it gets a fresh child and the area stays
    // ours to remove.
    player = new Player(area.appendChild(document.createElement('div')), {
      host: EMBED_ORIGINS.youtube,
      videoId,
      playerVars: { ...playerVars, ...(origin && { origin }) },
      events: {
        onReady: handleReady,
        onStateChange: ({ data }) => report('stateChange', { state: data }),
        onError: ({ data }) => report('error', { code: data }),
      },
    });
    prepareFrame(player.getIframe(), title);
  }

  function showPlainEmbed(): void {
    area.replaceChildren(createFrame(buildEmbedUrl('youtube', videoId, quality), title));
  }

  void loadYouTubeIframeApi()
    .then((api) => {
      // The driver may have been destroyed while the script was loading.
      if (isDestroyed) return;
      if (api) createPlayer(api);
      else showPlainEmbed();
    })
    .catch(showPlainEmbed);

  return {
    play: () => withPlayer((ready) => ready.playVideo()),
    pause: () => withPlayer((ready) => ready.pauseVideo()),
    seekTo(seconds) {
      withPlayer((ready) => ready.seekTo(seconds, true));
      // Not inside the command, as with the bridge: a listener may answer with another one.
      if (isReady) setTimeout(() => report('timeupdate', { currentTime: seconds }));
    },
    setPlaybackRate: (rate) => withPlayer((ready) => ready.setPlaybackRate(rate)),
    setVolume: (volume, muted) =>
      withPlayer((ready) => {
        // The engine's 0.35 is 35 for the player.
        ready.setVolume(Math.round(volume * 100));
        if (muted) ready.mute();
        else ready.unMute();
      }),
    getCurrentTime: () => readNumber(withPlayer((ready) => ready.getCurrentTime())) ?? 0,
    destroy() {
      // Set before the teardown, so that reports still waiting in a timer are held back.
      isDestroyed = true;
      isReady = false;
      clearInterval(poller);
      try {
        player?.destroy();
      } catch {
        // Its frame goes with the area anyway.
      }
      area.remove();
    },
  };
};
