import { useEffect, useEffectEvent, useRef } from 'react';
import { YADISK_OAUTH_MESSAGE } from '../../../protocol/cloudDisk';
import { readRecord } from '../../../protocol/untrusted';
import { Failure } from '../../core/failure';
import { getDesktopBridge } from '../../core/native/desktopBridge';
import { isNative } from '../../core/native/shell';

/**
 * Gives the function that opens the provider's sign-in page. Nothing depends on `onResult`: the window has no link
 * back to this page, so the result usually doesn't arrive.
 */
export function useSignInWindow(serverUrl: string, onResult: (ok: boolean) => void): (authUrl: string) => void {
  const opened = useRef<Window | null>(null);

  const receive = useEffectEvent(({ source, origin, data }: MessageEvent) => {
    // Frames inside the page can post too, also from the server's origin.
    if (!source || (source !== opened.current && source !== window)) return;
    if (origin !== new URL(serverUrl, location.href).origin) return;
    const result = readRecord(data);
    if (result?.type === YADISK_OAUTH_MESSAGE) onResult(result.ok === true);
  });
  useEffect(() => {
    window.addEventListener('message', receive);
    return () => window.removeEventListener('message', receive);
  }, []);

  return (authUrl) => {
    // With "noopener" the result would always be null, and a blocked window would pass for an open one.
    opened.current = window.open(authUrl, '_blank', 'width=560,height=700');
    if (opened.current) opened.current.opener = null;
    // A shell hands the address to the system's browser, and has no window to give back.
    else if (!isNative && !getDesktopBridge()) {
      throw new Failure('Браузер не дал открыть окно авторизации. Разрешите всплывающие окна и попробуйте ещё раз.');
    }
  };
}
