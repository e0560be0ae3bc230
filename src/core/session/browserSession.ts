import { Unreachable } from '../failure';
import { createBrowserSurroundings, loadEventChannel } from './browserSurroundings';
import { createSession } from './createSession';
import { compact } from './policy';
import type { Session } from './session';

const session = createSession(createBrowserSurroundings(), compact);

/** The page's one session. It outlives the layouts: whoever shows one of them also sets its policy. */
export const browserSession: Session = {
  ...session,
  async auth(request) {
    await loadEventChannel().catch(() => {
      throw new Unreachable();
    });
    await session.auth(request);
  },
};
