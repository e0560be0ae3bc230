import { isNative, onPluginEvent, shellPlugin } from './shell';

/** Run whenever the app or the page comes to the front or leaves it. */
export const visListeners = new Set<() => void>();

/** What the Android shell says of the app; elsewhere always true. */
export let isNativeForeground = true;

export function isForeground(): boolean {
  return isNativeForeground && !document.hidden && document.visibilityState !== 'hidden';
}

/** The Android app becomes active again. */
export function onNativeAppResume(listener: () => void): () => void {
  return onPluginEvent<{ isActive: boolean }>(shellPlugin('App'), 'appStateChange', ({ isActive }) => {
    if (isActive) listener();
  });
}

function runListeners(): void {
  for (const listener of [...visListeners]) listener();
}

function setNativeForeground(isActive: boolean): void {
  isNativeForeground = isActive;
  runListeners();
}

if (isNative) {
  const app = shellPlugin('App');
  onPluginEvent<{ isActive: boolean }>(app, 'appStateChange', ({ isActive }) => setNativeForeground(isActive));
  onPluginEvent(app, 'pause', () => setNativeForeground(false));
  onPluginEvent(app, 'resume', () => setNativeForeground(true));
}
if (typeof document !== 'undefined') document.addEventListener('visibilitychange', runListeners);
