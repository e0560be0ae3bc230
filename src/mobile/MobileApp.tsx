import { lazy, Suspense, useDeferredValue, useEffect, useState } from 'react';
import { AuthScreen } from '../auth/AuthScreen';
import { onBackButton } from '../core/native/backButton';
import { Toast } from '../widgets/kit/Toast';
import { invokeTopBackHandler } from '../widgets/overlays/backHandlers';
import { useSession, useSessionState } from '../widgets/session/SessionProvider';

const Home = lazy(() => import('../auth/Home'));

/** The compact layout. */
export default function MobileApp() {
  const session = useSession();
  const isSignedIn = useSessionState((state) => state.user !== null);
  // The sign-in form stays until what follows it is here.
  const isHomeReady = useDeferredValue(isSignedIn) && isSignedIn;
  const [toast, setToast] = useState('');

  useEffect(() => session.onNotice(setToast), [session]);
  useEffect(() => onBackButton(invokeTopBackHandler), []);

  return (
    <>
      <Suspense>{isHomeReady ? <Home /> : <AuthScreen />}</Suspense>
      <Toast text={toast} onDone={() => setToast('')} />
    </>
  );
}
