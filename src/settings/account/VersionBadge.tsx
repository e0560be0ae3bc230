import { type ComponentProps, useEffect, useState } from 'react';
import { useSession } from '../../widgets/session/SessionProvider';
import { createTapCounter } from './tapCounter';

/** The hidden way to the developer activation: five quick taps on the version. Several badges may share the handler. */
export function useVersionTaps(onFifthTap: () => void): () => void {
  const { clock } = useSession().environment;
  const [taps] = useState(() => createTapCounter(clock));
  useEffect(() => taps.reset, [taps]);

  return () => {
    if (taps.countVersionBadgeTap()) onFifthTap();
  };
}

/** Text and look are the caller's. */
export function VersionBadge(attributes: Omit<ComponentProps<'button'>, 'type'>) {
  return <button {...attributes} type="button" data-qel-version-badge="true" />;
}
