import { useEffect, useEffectEvent, useState } from 'react';
import { callStore } from './calls/session/callState';
import { readLayoutFacts } from './core/native/layoutFacts';
import { browserSession } from './core/session/browserSession';
import { reconsiderLayout } from './core/session/layoutChoice';
import { type LoadedLayout, loadLayout, loadSignedIn, policies } from './layouts';
import { SessionProvider } from './widgets/session/SessionProvider';

/** Shows the layout that fits the window. The session lives on when it changes. */
export function RootApp({ first }: { first: LoadedLayout }) {
  const [{ layout, Screens, SignIn }, setShown] = useState(first);

  const findFitting = () => reconsiderLayout(layout, readLayoutFacts(callStore.getState().roomId !== null));
  const reconsider = useEffectEvent(async () => {
    const fitting = findFitting();
    if (fitting === layout) return;
    // Until the other one is here, this one stays; without a connection it stays for good.
    const loaded = await loadLayout(fitting).catch(() => null);
    if (!loaded || findFitting() !== fitting) return;
    browserSession.setPolicy(policies[fitting]);
    setShown(loaded);
  });
  useEffect(() => {
    const onResize = () => void reconsider();
    window.addEventListener('resize', onResize);
    onResize(); // while the first layout was on its way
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
      <Screens SignIn={SignIn} />
    </SessionProvider>
  );
}
