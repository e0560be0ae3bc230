import { useEffect, useEffectEvent, useState } from 'react';
import { callStore } from './calls/session/callState';
import { type Layout, reconsiderLayout } from './core/layoutChoice';
import { readLayoutFacts } from './core/native/layoutFacts';
import { browserSession } from './core/session/browserSession';
import { loadSignedIn, policies, signIns } from './layouts';
import MobileApp from './mobile/MobileApp';
import { SessionProvider } from './widgets/session/SessionProvider';

/** Shows the layout that fits the window. The session lives on when it changes. */
export function RootApp({ first }: { first: Layout }) {
  const [layout, setLayout] = useState(first);

  const reconsider = useEffectEvent(() => {
    const fitting = reconsiderLayout(layout, readLayoutFacts(callStore.getState().roomId !== null));
    if (fitting === layout) return;
    browserSession.setPolicy(policies[fitting]);
    setLayout(fitting);
  });
  useEffect(() => {
    const onResize = () => reconsider();
    window.addEventListener('resize', onResize);
    onResize(); // while the page was on its way
    // A call holds the layout; what it held back comes afterwards.
    const stopFollowing = callStore.subscribe(({ roomId }, before) => {
      if (!roomId && before.roomId) onResize();
    });
    return () => {
      window.removeEventListener('resize', onResize);
      stopFollowing();
    };
  }, []);

  // While somebody fills in the form; signing in asks for it again if this fails.
  useEffect(() => void loadSignedIn().catch(() => undefined), []);

  return (
    <SessionProvider session={browserSession}>
      <MobileApp SignIn={signIns[layout]} />
    </SessionProvider>
  );
}
