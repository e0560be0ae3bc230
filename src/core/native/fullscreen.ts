import { nativeSetFullscreenImmersive, nativeSetScreenOrientation } from './shellWindow';

/** Older Safari knows full screen only under these names. */
interface PrefixedElement {
  webkitRequestFullscreen?(): void;
}
/** iPhones can fill the screen with a film, and with nothing else. */
interface PrefixedVideo {
  webkitEnterFullscreen?(): void;
}
interface PrefixedDocument {
  webkitFullscreenElement?: Element | null;
  webkitExitFullscreen?(): void;
}

/** Missing in some browsers, and most desktops refuse it. */
type OrientationLock = ScreenOrientation & { lock?(orientation: string): Promise<void> };

const hasPage = () => typeof document !== 'undefined';

/** Keeps the screen's orientation and the shell's system bars in step with a video in full screen. */
export function syncFullscreenOrientation(entering: boolean, lockLandscape = true): void {
  if (!hasPage()) return;
  const orientation = globalThis.screen?.orientation as OrientationLock | undefined;
  if (entering) {
    nativeSetFullscreenImmersive(true);
    if (!lockLandscape) return;
    void ignoringRefusal(() => orientation?.lock?.('landscape'));
    nativeSetScreenOrientation('landscape');
  } else {
    void ignoringRefusal(() => orientation?.unlock());
    nativeSetScreenOrientation('unspecified');
    nativeSetFullscreenImmersive(false);
  }
}

export async function enterVideoFullscreen(element: HTMLElement | null, lockLandscape = true): Promise<void> {
  if (!element || !hasPage()) return;
  await ignoringRefusal(() => {
    if (element.requestFullscreen) return element.requestFullscreen();
    const { webkitRequestFullscreen } = element as PrefixedElement;
    if (webkitRequestFullscreen) return webkitRequestFullscreen.call(element);
    const video = element.matches('video') ? element : element.querySelector('video');
    (video as PrefixedVideo | null)?.webkitEnterFullscreen?.();
  });
  syncFullscreenOrientation(true, lockLandscape);
}

export async function exitVideoFullscreen(): Promise<void> {
  if (!hasPage()) return;
  const prefixed = document as PrefixedDocument;
  await ignoringRefusal(() => {
    if (document.fullscreenElement) return document.exitFullscreen();
    if (prefixed.webkitFullscreenElement) prefixed.webkitExitFullscreen?.();
  });
  syncFullscreenOrientation(false);
}

async function ignoringRefusal(request: () => Promise<void> | undefined | void): Promise<void> {
  try {
    await request();
  } catch {
    // The video goes on as it is.
  }
}
