import type { LayoutFacts } from '../layoutChoice';
import { getDesktopBridge } from './desktopBridge';
import { isNative } from './shell';
import { browserStorage } from './storage';

/** Read afresh at every choice. Whether a call or a dialog holds the layout is known above the core. */
export function readLayoutFacts(isHeld: boolean): LayoutFacts {
  return {
    isNative,
    isDesktopShell: getDesktopBridge() !== null,
    asked: new URLSearchParams(location.search).get('layout'),
    forced: browserStorage.getItem('qel_force_layout'),
    windowWidth: window.innerWidth,
    screenShortSide: Math.min(screen.width, screen.height),
    isTouch: matchMedia('(pointer: coarse)').matches,
    isHeld: isHeld || Boolean(document.fullscreenElement),
  };
}
