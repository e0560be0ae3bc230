/*
 * Puts the session, the shared player engine, its store and a YouTube driver on the page's window,
 * where a test can reach them by script. The fetch interceptor is installed before the engine is
 * first asked for.
 */
import { browserSession } from '../../../src/core/session/assembly/browserSession';
import { installServerUrlFetchInterceptor } from '../../../src/core/session/browserEnvironment';
import { getSharedStandalonePlayerEngine } from '../../../src/media/engine/sharedPlayer';
import { sharedPlayerStore } from '../../../src/media/engine/sharedPlayerState';
import { createYouTubeDriver } from '../../../src/media/youtube/createYouTubeDriver';
import type { YouTubeDriver, YouTubeEvent } from '../../../src/media/youtube/driver';

installServerUrlFetchInterceptor();

/** The players without their screens, under the real server's policy. */
const players = {
  session: browserSession,
  engine: getSharedStandalonePlayerEngine(),
  banner: sharedPlayerStore,
  events: [] as YouTubeEvent[],
  driver: null as YouTubeDriver | null,
  // The driver reports into the shared list, which keeps growing over several calls. Until the
  // first call there is no driver.
  showYouTube(videoId: string) {
    const stage = document.getElementById('stage') ?? document.body;
    players.driver = createYouTubeDriver(stage, {
      videoId,
      autoplay: false,
      onEvent: (one) => players.events.push(one),
    });
  },
};

export type Players = typeof players;
Object.assign(window, { players });
