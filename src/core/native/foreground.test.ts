/*
 * Plays both sources of the foreground state, the shell's app events and the page's visibility,
 * against one listener. Both stubs must stand before the import, since the module subscribes while
 * it loads.
 */
import { expect, it, vi } from 'vitest';

it('is in front only while the app is active and the page visible, and tells of every change', async () => {
  const page = Object.assign(new EventTarget(), { hidden: false, visibilityState: 'visible' });
  // Holds one listener per event name. That is enough here, as the module adds one for each of its
  // three events.
  const app = new Map<string, (data: unknown) => void>();
  const addListener = async (event: string, listener: (data: unknown) => void) => {
    app.set(event, listener);
    return { remove: async () => {} };
  };
  vi.stubGlobal('document', page);
  vi.stubGlobal('qelShell', { platform: 'android', plugins: { App: { addListener } } });
  const { isForeground, visListeners } = await import('./foreground');

  const seen: boolean[] = [];
  visListeners.add(() => seen.push(isForeground()));
  expect(isForeground()).toBe(true);

  app.get('pause')?.({});
  app.get('resume')?.({});
  Object.assign(page, { hidden: true, visibilityState: 'hidden' }).dispatchEvent(new Event('visibilitychange'));
  Object.assign(page, { hidden: false, visibilityState: 'visible' }).dispatchEvent(new Event('visibilitychange'));
  app.get('appStateChange')?.({ isActive: false });
  // In order: pause, resume, page hidden, page visible, app inactive. The last is false although
  // the page is visible.
  expect(seen).toEqual([false, true, false, true, false]);
  vi.unstubAllGlobals();
});
