import { callShell, isNative, onPluginEvent, shellPlugin } from './shell';

interface App {
  minimizeApp(): Promise<void>;
}

/** The handler returns whether the press closed something. Without that, back leaves the messenger. */
export function onBackButton(handler: () => boolean): () => void {
  return isNative ? onShellBackButton(handler) : onHistoryBack(handler);
}

function onShellBackButton(handler: () => boolean): () => void {
  const app = shellPlugin<App>('App');
  return onPluginEvent(app, 'backButton', () => {
    if (!handler()) void callShell(() => app?.minimizeApp?.());
  });
}

/**
 * A page gets the back button's event only after it has moved in the history. So there is always one entry
 * more than needed: going back from it shows the same page. If the press closed something, the page goes forward again.
 * The entry comes with the first click: browsers pass over one that a page adds by itself.
 */
function onHistoryBack(handler: () => boolean): () => void {
  if (typeof history === 'undefined') return () => {};

  const isGuarded = () => Boolean(history.state?.qelBackGuard);
  const pushGuard = () => {
    try {
      if (!isGuarded()) history.pushState({ qelBackGuard: true }, '');
    } catch {
      // Without the entry, back simply leaves.
    }
  };
  const onRelease = () => {
    if (navigator.userActivation?.isActive) pushGuard();
  };
  const onPopState = () => {
    if (!isGuarded() && handler()) history.forward();
  };

  // Another layout may have opened something already.
  if (navigator.userActivation?.hasBeenActive) pushGuard();
  const listening = new AbortController();
  const { signal } = listening;
  window.addEventListener('click', pushGuard, { capture: true, signal });
  // A long press or a right click opens a menu without a click.
  window.addEventListener('pointerup', onRelease, { capture: true, signal });
  window.addEventListener('popstate', onPopState, { signal });
  return () => listening.abort();
}
