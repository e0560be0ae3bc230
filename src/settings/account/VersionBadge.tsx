import { useEffect, useState } from 'react';
import { useSession } from '../../widgets/session/SessionProvider';
import { createTapCounter } from './tapCounter';
import css from './VersionBadge.module.css';

/** The installed version. Five quick taps on it do something that nobody finds by chance. */
export function VersionBadge({ onFifthTap }: { onFifthTap: () => void }) {
  const { clock } = useSession().surroundings;
  const [taps] = useState(() => createTapCounter(clock));
  useEffect(() => taps.forget, [taps]);

  return (
    <button
      type="button"
      className={css.badge}
      data-qel-version-badge="true"
      onClick={() => taps.countVersionBadgeTap() && onFifthTap()}
    >
      QEL v{__QEL_VERSION__}
    </button>
  );
}
