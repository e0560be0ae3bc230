/*
 * Tells the shell how its window should look and behave around the page. The functions return at
 * once and give no result: `callShell` swallows every failure, so a caller cannot learn whether
 * the shell obeyed, and without a plugin nothing happens.
 */
import { callShell, getDynamicCallPlugin } from './shell';

export interface WatchPartyState {
  active: boolean;
  hasVideo?: boolean;
  title?: string;
  playing?: boolean;
}

/**
 * Methods of the call plugin. The type of the same name in shell.ts describes the global object
 * instead.
 */
interface ShellWindow {
  setSystemBarColors(bars: { color: string; darkIcons: boolean }): Promise<void>;
  setScreenOrientation(choice: { orientation: 'landscape' | 'unspecified' }): Promise<void>;
  setFullscreenImmersive(choice: { enabled: boolean }): Promise<void>;
  setWatchPartyActive(state: WatchPartyState): Promise<void>;
}

/**
 * A function and not a constant, so a substitute put on the window after loading still counts.
 */
const plugin = () => getDynamicCallPlugin<ShellWindow>();

export function nativeSetSystemBarColors(color: string, darkIcons: boolean): void {
  void callShell(() => plugin()?.setSystemBarColors?.({ color, darkIcons }));
}

export function nativeSetScreenOrientation(orientation: 'landscape' | 'unspecified'): void {
  void callShell(() => plugin()?.setScreenOrientation?.({ orientation }));
}

export function nativeSetFullscreenImmersive(enabled: boolean): void {
  void callShell(() => plugin()?.setFullscreenImmersive?.({ enabled }));
}

/** While a party plays a video, the shell keeps it in a small window when the person leaves the app. */
export function nativeSetWatchPartyActive(state: WatchPartyState): void {
  void callShell(() => plugin()?.setWatchPartyActive?.(state));
}
