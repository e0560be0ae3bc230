/*
 * Hands the frame's handler to the notifications and, while the component is mounted, stops the
 * window's flashing once it has the focus.
 */
import { useEffect } from 'react';
import { triggerDesktopFlashFrame } from '../core/native/desktopBridge';
import { initNotifications } from '../core/native/notifications';
import type { Frame } from './frame';

/** What reaches the window from outside: clicks on notifications, and the focus. */
export function useWindowEvents({ openNotification }: Frame): void {
  useEffect(() => void initNotifications(openNotification), [openNotification]);

  useEffect(() => {
    // One abort removes both listeners.
    const listening = new AbortController();
    const { signal } = listening;
    window.addEventListener('focus', stopFlashing, { signal });
    document.addEventListener('visibilitychange', stopFlashing, { signal });
    return () => listening.abort();
  }, []);
}

function stopFlashing(): void {
  // `visibilitychange` also fires when the page gets hidden, hence the check.
  if (document.hasFocus()) void triggerDesktopFlashFrame(false);
}
