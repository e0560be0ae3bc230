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
 * more than needed: going back from it shows the same page, and a new one takes its place.
 */
function onHistoryBack(handler: () => boolean): () => void {
  if (typeof history === 'undefined') return () => {};

  const pushGuard = () => {
    try {
      if (!history.state?.qelBackGuard) history.pushState({ qelBackGuard: true }, '');
    } catch {
      // Without the entry, back simply leaves.
    }
  };
  const onPopState = () => {
    if (handler()) return pushGuard();
    // The next press leaves, unless the person stays: then there may be something to close again.
    window.addEventListener('pointerdown', pushGuard, { once: true });
  };

  pushGuard();
  window.addEventListener('popstate', onPopState);
  return () => {
    window.removeEventListener('popstate', onPopState);
    window.removeEventListener('pointerdown', pushGuard);
  };
}
