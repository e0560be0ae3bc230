import { fileURLToPath } from 'node:url';
import type { Frame, Page } from 'playwright';
import type { YouTubePlayer } from '../playerScript';

/** The newest player of a frame, as `window.fakeYouTubePlayer`. Calling it is like using the player's own controls. */
export type FakeYouTubePlayer = YouTubePlayer & { videoId: string; rate: number; volume: number; muted: boolean };

const FAKE_PLAYER = fileURLToPath(new URL('./fakePlayer.js', import.meta.url));

/** Answers YouTube's hosts for this page and its frames, so that nothing leaves the machine. */
export async function serveFakeYouTube(page: Page, { isScriptBlocked = false } = {}): Promise<void> {
  await page.context().route(/^https:\/\/www\.youtube(-nocookie)?\.com\//, (route) => {
    const { pathname } = new URL(route.request().url());
    if (pathname === '/iframe_api' && !isScriptBlocked) return route.fulfill({ path: FAKE_PLAYER });
    if (pathname.startsWith('/embed/'))
      return route.fulfill({ contentType: 'text/html', body: '<title>embed</title>' });
    return route.abort();
  });
}

/** Where the player lives once it is ready: in the bridge page if there is one, else in the page itself. */
export function fakePlayerFrame(page: Page): Frame {
  return page.frames().find((frame) => frame.url().includes('/yt-embed.html')) ?? page.mainFrame();
}
