import { useEffect, useState } from 'react';
import { callStore } from './calls/session/callState';
import { type Layout, reconsiderLayout } from './core/layoutChoice';
import { readLayoutFacts } from './core/native/layoutFacts';
import { browserSession } from './core/session/assembly/browserSession';
import { layouts, loadSignedIn } from './layouts';
import { LazyUpdates } from './settings/updates/screens/LazyUpdates';
import { layoutLocks } from './widgets/overlays/useLayoutLock';
import { SessionProvider } from './widgets/session/SessionProvider';

/** Shows the layout that fits the window. The session lives on when it changes, and with it the open chat. */
export function RootApp({ first }: { first: Layout }) {
  const [layout, setLayout] = useState(first);
  const { Root } = layouts[layout];

  useEffect(() => followWindow(setLayout), []);

  // Nobody waits for it, so it comes after the first screen.
  useEffect(() => void tidyDisk().catch(() => undefined), []);

  // While somebody fills in the form; signing in asks for it again if this fails.
  useEffect(() => void loadSignedIn(layout).catch(() => undefined), [layout]);

  return (
    <SessionProvider session={browserSession}>
      <Root />
      <LazyUpdates />
    </SessionProvider>
  );
}

async function tidyDisk(): Promise<void> {
  const { removeForgottenFiles } = await import('./core/crypto/diskFile');
  await removeForgottenFiles();
}

/** Gives the session the policy that fits the window, once the screens for it are loaded. Returns the unsubscribe. */
function followWindow(show: (layout: Layout) => void): () => void {
  const getCurrent = () => browserSession.getPolicy().layout;
  const isHeld = () => callStore.getState().roomId !== null || layoutLocks.getState() > 0;
  const getFitting = () => reconsiderLayout(getCurrent(), readLayoutFacts(isHeld()));

  const reconsider = async () => {
    const fitting = getFitting();
    if (fitting === getCurrent()) return;
    try {
      if (browserSession.store.getState().user) await loadSignedIn(fitting);
    } catch {
      return; // Without a network, the screens that are here go on working.
    }
    // The window may have changed again meanwhile.
    if (fitting !== getFitting()) return;
    browserSession.setPolicy(layouts[fitting].policy);
    show(fitting);
  };

  window.addEventListener('resize', reconsider);
  void reconsider(); // while the page was on its way
  // A call or a dialog holds the layout; what it held back comes afterwards.
  const stopFollowing = callStore.subscribe(({ roomId }, before) => {
    if (!roomId && before.roomId) void reconsider();
  });
  const stopWatchingHolds = layoutLocks.subscribe(() => void reconsider());
  return () => {
    window.removeEventListener('resize', reconsider);
    stopWatchingHolds();
    stopFollowing();
  };
}
