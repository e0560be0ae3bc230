import { type ComponentProps, useEffect, useState } from 'react';
import { useSession } from '../../widgets/session/SessionProvider';
import { createTapCounter } from './tapCounter';

interface VersionBadgeProps extends Omit<ComponentProps<'button'>, 'type' | 'onClick'> {
  onFifthTap: () => void;
}

/** The hidden way to the developer activation: five quick taps on the version. Text and look are the caller's. */
export function VersionBadge({ onFifthTap, ...attributes }: VersionBadgeProps) {
  const { clock } = useSession().surroundings;
  const [taps] = useState(() => createTapCounter(clock));
  useEffect(() => taps.reset, [taps]);

  const onVersionBadgeClick = () => {
    if (taps.countVersionBadgeTap()) onFifthTap();
  };
  return <button {...attributes} type="button" data-qel-version-badge="true" onClick={onVersionBadgeClick} />;
}
