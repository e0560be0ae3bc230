// Hosts YouTube's player for an app whose own origin YouTube wouldn't accept. Commands come down as
// "qel-yt-cmd" messages and events go up as "qel-yt-event". The other end is src/media/youtube/bridgeDriver.ts.

const SCRIPT_URL = 'https://www.youtube.com/iframe_api';
const EMBED_HOST = 'https://www.youtube-nocookie.com';
/**
 * The id goes unescaped into the path of the fallback frame's address, so nothing but letters,
 * digits, "_" and "-" may pass.
 */
const VIDEO_ID_RE = /^[\w-]{6,32}$/;
/**
 * `URL.hostname` keeps the brackets of an IPv6 address, hence "[::1]".
 */
const LOOPBACK_HOSTS = ['localhost', '127.0.0.1', '[::1]'];
const SHELL_ORIGIN = 'capacitor://localhost';
const PROGRESS_INTERVAL_MS = 500;
const INVALID_ID_CODE = 2;

const query = new URLSearchParams(location.search);
const readParameter = (name) => query.get(name)?.trim() ?? '';
const autoplay = readParameter('autoplay') === '1';
const bridgeId = readParameter('bridgeId');

/**
 * Empty for a missing or malformed id. Then neither a player nor the command listener is set up,
 * and the parent gets an error event instead.
 */
let currentVideoId = VIDEO_ID_RE.test(readParameter('v')) ? readParameter('v') : '';
let player = null;
let pollTimer;
let fallbackTimer;

/** "" when the parent is nobody to talk to. */
function getAllowedParentOrigin() {
  // Without a referrer the parent is taken to share this page's origin. An opaque origin reads as
  // the text "null" and can't be addressed.
  if (!document.referrer) return location.origin === 'null' ? '' : location.origin;
  try {
    const { protocol, hostname, host, origin } = new URL(document.referrer);
    if (protocol === 'https:' || (protocol === 'http:' && LOOPBACK_HOSTS.includes(hostname))) return origin;
    // For a scheme such as capacitor:, `URL.origin` is "null", so the origin is put together from
    // its parts.
    return `${protocol}//${host}` === SHELL_ORIGIN ? SHELL_ORIGIN : '';
  } catch {
    return '';
  }
}

function emitToParent(event, fields) {
  const origin = getAllowedParentOrigin();
  if (window.parent === window || !origin) return;
  window.parent.postMessage({ type: 'qel-yt-event', bridgeId, videoId: currentVideoId, event, ...fields }, origin);
}

/** The player isn't ours: it lacks most operations until it is ready, and may throw in any. */
function attempt(use) {
  try {
    return use();
  } catch {
    return undefined;
  }
}

/**
 * `Number` alone would turn "", null and true into numbers. Here "12.5" gives 12.5, while those
 * three give the fallback.
 */
function toNumber(value, fallback = null) {
  const isGiven = typeof value === 'number' || (typeof value === 'string' && value.trim() !== '');
  return isGiven && Number.isFinite(Number(value)) ? Number(value) : fallback;
}

/**
 * A getter that is missing or throws yields undefined, which `toNumber` replaces with the
 * fallback. So this also works before the player is ready.
 */
function readProgress() {
  const read = (getter, fallback) =>
    toNumber(
      attempt(() => player[getter]()),
      fallback,
    );
  return {
    currentTime: read('getCurrentTime', 0),
    duration: read('getDuration', 0),
    state: read('getPlayerState', -1),
  };
}

function readVideoMeta() {
  const data = attempt(() => player.getVideoData());
  const { currentTime, duration } = readProgress();
  return { title: String(data?.title ?? ''), author: String(data?.author ?? ''), currentTime, duration };
}

function applyIframeAttrs(frame) {
  frame.referrerPolicy = 'strict-origin-when-cross-origin';
  frame.allow = 'autoplay; encrypted-media; picture-in-picture; fullscreen';
}

/** It plays by itself, without events and commands. */
function mountPlainFallbackIframe() {
  const area = document.getElementById('player');
  // The script's error, the timer and a failed constructor can each lead here, so a player or
  // frame that is already there must stay.
  if (player || !area || area.querySelector('iframe')) return;
  const parameters = new URLSearchParams({ playsinline: 1, rel: 0, modestbranding: 1 });
  const quality = readParameter('vq');
  if (autoplay) parameters.set('autoplay', 1);
  if (quality && quality !== 'auto') parameters.set('vq', quality);
  const frame = document.createElement('iframe');
  applyIframeAttrs(frame);
  frame.title = 'YouTube';
  frame.src = `${EMBED_HOST}/embed/${currentVideoId}?${parameters}`;
  area.replaceChildren(frame);
}

function startProgressPoller() {
  // A repeated ready event would otherwise leave two timers running.
  clearInterval(pollTimer);
  pollTimer = setInterval(() => emitToParent('timeupdate', readProgress()), PROGRESS_INTERVAL_MS);
}

function initPlayer() {
  if (!window.YT?.Player) return;
  // Stopped before the player is built, or the plain frame could still be mounted later.
  clearTimeout(fallbackTimer);
  const playerVars = { rel: 0, modestbranding: 1, playsinline: 1, enablejsapi: 1, autoplay: Number(autoplay) };
  if (/^https?:/.test(location.origin)) playerVars.origin = location.origin;
  const events = {
    onReady() {
      emitToParent('ready', readVideoMeta());
      startProgressPoller();
    },
    onStateChange: ({ data }) => emitToParent('stateChange', { state: toNumber(data, -1), ...readVideoMeta() }),
    onError: ({ data }) => emitToParent('error', { code: toNumber(data, 0) }),
  };
  // If the constructor throws, `player` becomes undefined, and that lets the fallback past its own
  // check.
  player = attempt(
    () => new window.YT.Player('player', { host: EMBED_HOST, videoId: currentVideoId, playerVars, events }),
  );
  if (player) attempt(() => applyIframeAttrs(player.getIframe()));
  else mountPlainFallbackIframe();
}

function loadVideo(command) {
  const videoId = typeof command.videoId === 'string' ? command.videoId.trim() : '';
  if (!VIDEO_ID_RE.test(videoId)) return;
  // Negative or unreadable starts become 0: -5 gives 0, "90" gives 90.
  const video = { videoId, startSeconds: Math.max(0, toNumber(command.startSeconds, 0)) };
  const shouldPlay = command.autoplay === undefined || command.autoplay;
  // A command without `autoplay` plays. Where the player can't cue, the video is loaded even if it
  // was meant to wait.
  if (shouldPlay || !player.cueVideoById) player.loadVideoById(video);
  else player.cueVideoById(video);
  // Set last: when the player throws, events go on naming the earlier video.
  currentVideoId = videoId;
}

/**
 * Each runs inside `attempt` and only once `player` exists, so none checks for itself.
 */
const COMMANDS = {
  play: () => player.playVideo(),
  pause: () => player.pauseVideo(),
  mute: () => player.mute(),
  unMute: () => player.unMute(),
  loadVideo,
  loadVideoById: loadVideo,
  seekTo(command) {
    const seconds = toNumber(command.seconds, -1);
    if (seconds < 0) return;
    player.seekTo(seconds, true);
    // Reports the target at once, since the player's own time may still be the old one and the
    // next poll is up to half a second away.
    emitToParent('timeupdate', { ...readProgress(), currentTime: seconds });
  },
  setPlaybackRate(command) {
    const rate = toNumber(command.rate);
    if (rate !== null) player.setPlaybackRate(rate);
  },
  setVolume(command) {
    const volume = toNumber(command.volume);
    // Held to YouTube's range: 150 becomes 100, and -5 becomes 0.
    if (volume !== null) player.setVolume(Math.min(100, Math.max(0, volume)));
  },
};

function handleBridgeCommand({ source, origin, data }) {
  const allowedOrigin = getAllowedParentOrigin();
  // Both must match: the message comes from the parent window itself, and from the origin that
  // events are sent to.
  if (source !== window.parent || !allowedOrigin || origin !== allowedOrigin) return;
  // Bridge ids are compared only if both sides have one.
  if (data?.type !== 'qel-yt-cmd' || (bridgeId && data.bridgeId && data.bridgeId !== bridgeId)) return;
  // `hasOwn` keeps inherited names such as "toString" from counting as commands. A command that
  // comes before the player exists is dropped, not queued.
  if (player && Object.hasOwn(COMMANDS, data.cmd)) attempt(() => COMMANDS[data.cmd](data));
}

function requestPlayerScript() {
  // YouTube's script calls this global once it has loaded, so it must be set before the script is
  // added.
  window.onYouTubeIframeAPIReady = initPlayer;
  const script = Object.assign(document.createElement('script'), { src: SCRIPT_URL, async: true });
  script.onerror = mountPlainFallbackIframe;
  document.head.append(script);
  // An app that relies on events is better served by waiting longer.
  fallbackTimer = setTimeout(mountPlainFallbackIframe, readParameter('jsapi') === '1' ? 6000 : 3500);
}

if (currentVideoId) {
  window.addEventListener('message', handleBridgeCommand);
  if (window.YT?.Player) initPlayer();
  else requestPlayerScript();
} else {
  emitToParent('error', { code: INVALID_ID_CODE });
}
