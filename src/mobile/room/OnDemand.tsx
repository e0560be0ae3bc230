import { type ReactNode, Suspense, useEffect, useEffectEvent } from 'react';
import { ErrorBoundary } from '../../widgets/kit/ErrorBoundary';
import { useFrame } from '../frame';

interface OnDemandProps {
  onClose: () => void;
  children: ReactNode;
}

/** Around dialogs whose code is fetched when they are wanted. Without a connection they close again. */
export function OnDemand({ onClose, children }: OnDemandProps) {
  return (
    <ErrorBoundary fallback={() => <NotFetched onClose={onClose} />}>
      <Suspense>{children}</Suspense>
    </ErrorBoundary>
  );
}

function NotFetched({ onClose }: Pick<OnDemandProps, 'onClose'>) {
  const { toast } = useFrame();
  const giveUp = useEffectEvent(() => {
    toast('Нет подключения к серверу');
    onClose();
  });
  useEffect(() => giveUp(), []);
  return null;
}
