import { useEffect } from 'react';
import { useStore } from 'zustand';
import { classes } from '../../widgets/kit/classes';
import { useFrame } from '../frame';
import css from './SidebarNotice.module.css';

const NOTICE_MS = 3500;

/** Floats below the tabs, so that nothing moves under the pointer when it comes and goes. */
export function SidebarNotice() {
  const { sidebarNotice } = useFrame();
  const notice = useStore(sidebarNotice);

  useEffect(() => {
    if (!notice) return;
    const timer = setTimeout(() => sidebarNotice.setState(null, true), NOTICE_MS);
    return () => clearTimeout(timer);
  }, [notice, sidebarNotice]);

  // The region is always there: screen readers announce only what changes inside one.
  return (
    <div aria-live="polite" className={css.place}>
      {notice && <p className={classes(css.notice, notice.tone === 'error' && css.error)}>{notice.text}</p>}
    </div>
  );
}
