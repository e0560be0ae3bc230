/*
 * Checks the choice of layout at start and after a resize. Each row changes a few facts of one
 * desktop baseline, so its name tells which fact decides.
 */
import { expect, it } from 'vitest';
import { chooseLayout, type Layout, type LayoutFacts, reconsiderLayout } from './layoutChoice';

/**
 * By itself this fits wide, since 1280 is at least 768. A row that expects compact therefore
 * proves that its own facts brought that about.
 */
const desktop: LayoutFacts = {
  isNative: false,
  isDesktopShell: false,
  asked: null,
  forced: null,
  windowWidth: 1280,
  screenShortSide: 800,
  isTouch: false,
  isHeld: false,
};
const phone = { windowWidth: 390, screenShortSide: 390, isTouch: true };
/**
 * Only the window grows when the phone is turned; the screen's short side stays 390. The upright
 * width is min(844, 390) = 390, below 600, so the 844 px are ignored.
 */
const phoneOnItsSide = { ...phone, windowWidth: 844 };

// The tablet rows show both thresholds: 744 passes the 600 of a tablet, so the real window width
// counts, 1133 giving wide and 744 giving compact. Stored nonsense matches no layout here and
// falls through to the measured width.
it.each<[string, Partial<LayoutFacts>, Layout]>([
  ['768 px', { windowWidth: 768 }, 'wide'],
  ['767 px', { windowWidth: 767 }, 'compact'],
  ['a wide window on a low screen', { screenShortSide: 600 }, 'wide'],
  ['a phone on its side', phoneOnItsSide, 'compact'],
  ['a tablet', { isTouch: true }, 'wide'],
  ['a small tablet on its side', { isTouch: true, windowWidth: 1133, screenShortSide: 744 }, 'wide'],
  ['a small tablet upright', { isTouch: true, windowWidth: 744, screenShortSide: 744 }, 'compact'],
  ['half of a tablet', { isTouch: true, windowWidth: 500 }, 'compact'],
  ['the Android shell, whatever the address says', { isNative: true, asked: 'desktop' }, 'compact'],
  ['the desktop shell in a narrow window', { isDesktopShell: true, windowWidth: 500 }, 'wide'],
  ['?layout=mobile', { asked: 'mobile', forced: 'desktop' }, 'compact'],
  ['?layout=nonsense', { asked: 'nonsense' }, 'wide'],
  ['a stored choice', { forced: 'desktop', windowWidth: 500 }, 'wide'],
  ['a stored choice against the desktop shell', { forced: 'mobile', isDesktopShell: true }, 'compact'],
  ['stored nonsense', { forced: 'nonsense', windowWidth: 500 }, 'compact'],
])('begins with %s', (_, facts, layout) => {
  expect(chooseLayout({ ...desktop, ...facts })).toBe(layout);
});

// The second entry is the layout before the resize. Where compact stays although the baseline fits
// wide, a fixed or held fact kept it, except for the turned phone, which is measured anew and
// still comes out compact.
it.each<[string, Layout, Partial<LayoutFacts>, Layout]>([
  ['a window that grows', 'compact', {}, 'wide'],
  ['a window that shrinks', 'wide', { windowWidth: 767 }, 'compact'],
  ['a phone that is turned', 'compact', phoneOnItsSide, 'compact'],
  ['full screen or a call', 'compact', { isHeld: true }, 'compact'],
  ['the Android shell', 'compact', { isNative: true }, 'compact'],
  ['the desktop shell', 'wide', { isDesktopShell: true, windowWidth: 500 }, 'wide'],
  ['?layout=mobile', 'compact', { asked: 'mobile' }, 'compact'],
  ['stored nonsense, which holds the layout too', 'compact', { forced: 'nonsense' }, 'compact'],
])('after a resize: %s', (_, current, facts, layout) => {
  expect(reconsiderLayout(current, { ...desktop, ...facts })).toBe(layout);
});
