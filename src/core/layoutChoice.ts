export type Layout = 'compact' | 'wide';

/** What the choice between the two layouts depends on. */
export interface LayoutFacts {
  /** Inside the Android shell. */
  isNative: boolean;
  isDesktopShell: boolean;
  /** `?layout=` of the page's address. */
  asked: string | null;
  /** Stored on the device for those who always want the same one. */
  forced: string | null;
  windowWidth: number;
  /** The shorter side of the screen, which turning the device doesn't change. */
  screenShortSide: number;
  isTouch: boolean;
  /** A video fills the screen, a call runs or a dialog holds unsent work: it would be torn down with the layout. */
  isHeld: boolean;
}

const WIDE_FROM_PX = 768;
/** The shorter side of a tablet's screen has at least this. */
const TABLET_FROM_PX = 600;

const layouts: Partial<Record<string, Layout>> = { mobile: 'compact', desktop: 'wide' };

export function chooseLayout(facts: LayoutFacts): Layout {
  if (facts.isNative) return 'compact';
  return layouts[facts.asked ?? ''] ?? layouts[facts.forced ?? ''] ?? fittingLayout(facts);
}

/** The choice after the window has changed its size. */
export function reconsiderLayout(current: Layout, facts: LayoutFacts): Layout {
  const isFixed = facts.isNative || layouts[facts.asked ?? ''] || facts.forced;
  return isFixed || facts.isHeld ? current : fittingLayout(facts);
}

/** How wide the window is while the device is held upright. Its height would not do: the keyboard takes from it. */
export function uprightWidth({ isTouch, windowWidth, screenShortSide }: LayoutFacts): number {
  return isTouch ? Math.min(windowWidth, screenShortSide) : windowWidth;
}

function fittingLayout(facts: LayoutFacts): Layout {
  if (facts.isDesktopShell) return 'wide';
  const upright = uprightWidth(facts);
  // A phone on its side is still a phone.
  const width = upright < TABLET_FROM_PX ? upright : facts.windowWidth;
  return width < WIDE_FROM_PX ? 'compact' : 'wide';
}
