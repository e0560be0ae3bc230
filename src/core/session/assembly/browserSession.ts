import { Unreachable } from '../../failure';
import { createBrowserEnvironment, loadConnections } from '../browserEnvironment';
import { compact } from '../layoutPolicy';
import type { Session } from '../session';
import { createSession } from './createSession';

const session = createSession(createBrowserEnvironment(), compact);

/** The page's one session. It outlives the layouts: whoever shows one of them also sets its policy. */
export const browserSession: Session = {
  ...session,
  async auth(request) {
    await loadConnections().catch(() => {
      throw new Unreachable();
    });
    await session.auth(request);
  },
};
