import { lazy, Suspense, useDeferredValue, useEffect, useState } from 'react';
import { LoginView } from '../auth/LoginView';
import { Toast } from '../widgets/kit/Toast';
import { useSession, useSessionState } from '../widgets/session/SessionProvider';

const Home = lazy(() => import('../auth/Home'));

/** The wide layout. */
export default function App() {
  const session = useSession();
  const isSignedIn = useSessionState((state) => state.user !== null);
  // The sign-in form stays until what follows it is here.
  const isHomeReady = useDeferredValue(isSignedIn) && isSignedIn;
  const [toast, setToast] = useState('');

  useEffect(() => session.onNotice(setToast), [session]);

  return (
    <>
      <Suspense>{isHomeReady ? <Home /> : <LoginView showToast={setToast} />}</Suspense>
      <Toast text={toast} onDone={() => setToast('')} />
    </>
  );
}
