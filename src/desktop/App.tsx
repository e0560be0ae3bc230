import { lazy, useDeferredValue } from 'react';
import { LoginView } from '../auth/LoginView';
import { useAppTheme } from '../settings/themes/useAppTheme';
import { ErrorBoundary } from '../widgets/kit/ErrorBoundary';
import { NotLoaded } from '../widgets/kit/NotLoaded';
import { Toast, wideToast } from '../widgets/notices/Toast';
import { useSessionState } from '../widgets/session/SessionProvider';

const Messenger = lazy(() => import('./Messenger'));

/** The wide layout. */
export function App() {
  const isSignedIn = useSessionState((state) => state.user !== null);
  // The sign-in form stays until what follows it is here.
  const isReady = useDeferredValue(isSignedIn) && isSignedIn;
  useAppTheme(); // follows a theme that is chosen in another tab

  return (
    <>
      <ErrorBoundary fallback={() => <NotLoaded />}>{isReady ? <Messenger /> : <LoginView />}</ErrorBoundary>
      <Toast policy={wideToast} />
    </>
  );
}
