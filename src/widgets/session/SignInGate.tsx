import { type ReactNode, useState } from 'react';
import { ErrorBoundary } from '../kit/ErrorBoundary';
import { type LazyComponent, useLoaded } from '../kit/lazyComponent';
import { NotLoaded } from '../kit/NotLoaded';
import { useSessionState } from './SessionProvider';

interface SignInGateProps {
  messenger: LazyComponent<object>;
  form: ReactNode;
}

/** The messenger for who is signed in. The sign-in form stays until the messenger is here. */
export function SignInGate({ messenger, form }: SignInGateProps) {
  const isSignedIn = useSessionState((state) => state.user !== null);
  const [hasFailed, setFailed] = useState(false);
  const Messenger = useLoaded(messenger, isSignedIn, () => setFailed(true));

  if (hasFailed) return <NotLoaded />;
  return <ErrorBoundary fallback={() => <NotLoaded />}>{Messenger ? <Messenger /> : form}</ErrorBoundary>;
}
