/** The little that we use of YouTube's player. Most operations exist only once it is ready. */
export interface YouTubePlayer {
  playVideo(): void;
  pauseVideo(): void;
  seekTo(seconds: number, allowSeekAhead: boolean): void;
  setPlaybackRate(rate: number): void;
  setVolume(percent: number): void;
  mute(): void;
  unMute(): void;
  getCurrentTime(): number;
  getDuration(): number;
  getPlayerState(): number;
  getVideoData(): { title?: string; author?: string } | undefined;
  getIframe(): HTMLIFrameElement;
  destroy(): void;
}

interface PlayerOptions {
  host: string;
  videoId: string;
  playerVars: Record<string, string | number>;
  events: Record<'onReady' | 'onStateChange' | 'onError', (event: { data: unknown }) => void>;
}

export interface YouTubeApi {
  /** Puts its frame in the place of that element. */
  Player: new (
    placeholder: HTMLElement,
    options: PlayerOptions,
  ) => YouTubePlayer;
}

const page = globalThis as { YT?: Partial<YouTubeApi>; onYouTubeIframeAPIReady?(): void };

const SCRIPT_URL = 'https://www.youtube.com/iframe_api';
const TIME_LIMIT_MS = 6500;

let ytApiPromise: Promise<YouTubeApi | null> | null = null;

const findApi = () => (page.YT?.Player ? (page.YT as YouTubeApi) : null);

/** null when it can't be had; the next call tries again. */
export async function loadYouTubeIframeApi(): Promise<YouTubeApi | null> {
  if (findApi()) return findApi();
  ytApiPromise ??= requestScript().finally(() => {
    ytApiPromise = null;
  });
  return ytApiPromise;
}

function requestScript(): Promise<YouTubeApi | null> {
  return new Promise((resolve) => {
    const script = Object.assign(document.createElement('script'), { src: SCRIPT_URL, async: true });
    const finish = () => {
      clearTimeout(timer);
      script.remove();
      resolve(findApi());
    };
    const timer = setTimeout(finish, TIME_LIMIT_MS);
    page.onYouTubeIframeAPIReady = finish;
    script.onerror = finish;
    document.head.append(script);
  });
}
