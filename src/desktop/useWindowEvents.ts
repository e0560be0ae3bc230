import { useEffect } from 'react';
import { triggerDesktopFlashFrame } from '../core/native/desktopBridge';
import { initNotifications } from '../core/native/notifications';
import { carriesFiles } from '../widgets/kit/useFileDrop';
import type { Frame } from './frame';

/** What reaches the window from outside: clicks on notifications, the focus, and files dropped beside the chat. */
export function useWindowEvents({ openNotification }: Frame): void {
  useEffect(() => void initNotifications(openNotification), [openNotification]);

  useEffect(() => {
    const listening = new AbortController();
    const { signal } = listening;
    window.addEventListener('focus', stopFlashing, { signal });
    document.addEventListener('visibilitychange', stopFlashing, { signal });
    window.addEventListener('dragover', refuseFiles, { signal });
    window.addEventListener('drop', refuseFiles, { signal });
    return () => listening.abort();
  }, []);
}

function stopFlashing(): void {
  if (document.hasFocus()) void triggerDesktopFlashFrame(false);
}

/** The browser would show a file that nothing took in place of the page, and so end a call and all uploads. */
function refuseFiles(event: DragEvent): void {
  if (event.defaultPrevented || !carriesFiles(event)) return;
  event.preventDefault();
  if (event.dataTransfer) event.dataTransfer.dropEffect = 'none';
}
