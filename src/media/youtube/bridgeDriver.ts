/*
 * Plays a video in a framed bridge page and exchanges window messages with it. Incoming messages
 * are checked, turned into events, remembered as the last known position and passed to the
 * listener. Outgoing commands are posted to the frame's origin once "ready" has come; before that
 * they are dropped.
 */
import { readRecord } from '../../../protocol/untrusted';
import { buildYouTubeBridgeUrl } from './addresses';
import { type CreateYouTubeDriver, PLAYER_STATE, readYouTubeEvent } from './driver';
import { createFrame } from './frame';

/** Reports come twice a second. When they stop, the position isn't guessed any further. */
const MAX_EXTRAPOLATION_SEC = 1;

/** Runs the player inside `public/yt-embed.html`, and talks to that page by window messages. */
export const createBridgeDriver: CreateYouTubeDriver = (container, { videoId, autoplay, title, quality, onEvent }) => {
  const bridgeId = `yt-${Math.random().toString(36).slice(2, 9)}`;
  const frame = createFrame(buildYouTubeBridgeUrl(videoId, { autoplay, jsapi: true, bridgeId, quality }), title);
  const { origin } = new URL(frame.src);
  let isReady = false;
  let rate = 1;
  let last = { currentTime: 0, isPlaying: false, at: 0 };

  function receive(message: MessageEvent): void {
    if (message.source !== frame.contentWindow || message.origin !== origin) return;
    const data = readRecord(message.data);
    if (data?.type !== 'qel-yt-event') return;
    // A message that lacks an id counts as a match; only a different id is refused.
    if ((data.bridgeId || bridgeId) !== bridgeId || (data.videoId || videoId) !== videoId) return;
    const event = readYouTubeEvent(data);
    if (!event) return;
    if (event.event === 'ready') isReady = true;
    // An error carries no position, so the last known one stays.
    if (event.event !== 'error') {
      last = { currentTime: event.currentTime, isPlaying: event.state === PLAYER_STATE.playing, at: performance.now() };
    }
    onEvent(event);
  }

  function send(cmd: string, fields: object = {}): void {
    if (isReady) frame.contentWindow?.postMessage({ type: 'qel-yt-cmd', bridgeId, cmd, ...fields }, origin);
  }

  // Listens before the frame is attached and starts to load, so its first message can't be missed.
  window.addEventListener('message', receive);
  container.append(frame);

  return {
    play: () => send('play'),
    pause: () => send('pause'),
    seekTo: (seconds) => send('seekTo', { seconds }),
    setPlaybackRate(next) {
      // A rate sent too early is dropped, so it must not enter the time estimate either.
      if (isReady) rate = next;
      send('setPlaybackRate', { rate: next });
    },
    setVolume(volume, muted) {
      send('setVolume', { volume: Math.round(volume * 100) });
      send(muted ? 'mute' : 'unMute');
    },
    getCurrentTime() {
      const elapsed = last.isPlaying ? (performance.now() - last.at) / 1000 : 0;
      // A report of 10 s at rate 1.5 gives 10.75 half a second later, and stays at 11.5 from one
      // second on.
      return last.currentTime + Math.min(elapsed, MAX_EXTRAPOLATION_SEC) * rate;
    },
    destroy() {
      window.removeEventListener('message', receive);
      frame.remove();
    },
  };
};
