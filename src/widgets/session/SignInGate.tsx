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
  const userId = useSessionState(({ user }) => user?.id);
  const [hasFailed, setFailed] = useState(false);
  const Messenger = useLoaded(messenger, userId !== undefined, () => setFailed(true));

  if (hasFailed) return <NotLoaded />;
  return (
    <ErrorBoundary fallback={() => <NotLoaded />}>
      {/* When another page signs somebody else in, this one follows at once. Nothing that was typed here may stay. */}
      {Messenger ? <Messenger key={userId} /> : form}
    </ErrorBoundary>
  );
}
