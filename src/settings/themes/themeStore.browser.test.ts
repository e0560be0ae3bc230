/*
 * Checks in a browser how a theme reaches the page, the storage and the listeners, also when a
 * stylesheet is late or fails, or when storage refuses. A stylesheet once loaded stays for the
 * tests that follow, so those about late or failing files use themes that no earlier test has
 * loaded. The last test reads the rules of the stylesheets themselves.
 */
import '../../widgets/look/scale.css';
import './themes.css';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { APP_THEMES } from './appThemes';
import { setReadableFontPreference } from './readableFont';
import {
  applyAppTheme,
  applyThemeAttributes,
  chooseAppTheme,
  getSavedAppTheme,
  showSavedTheme,
  THEME_CHANGE_EVENT,
} from './themeStore';
import { loadThemeStyles } from './themeStyles';

const root = document.documentElement;
const value = (name: string) => getComputedStyle(root).getPropertyValue(`--qel-${name}`).trim();

beforeEach(() => {
  localStorage.clear();
  setReadableFontPreference(false);
  // The styles of "ocean" are present from the start, so this marks the page at once. It also
  // overtakes any load that the test before left unfinished.
  applyAppTheme('ocean');
});
afterEach(() => vi.restoreAllMocks());

describe('the theme of the page', () => {
  it.each([null, 'midnight'])('a device that saved %s begins with the first theme', async (saved) => {
    // The setup has just stored "ocean", so a device with nothing saved needs the entry removed.
    localStorage.removeItem('qel_app_theme');
    if (saved) localStorage.setItem('qel_app_theme', saved);
    await showSavedTheme();
    expect(root.dataset).toMatchObject({ qelTheme: 'ocean', qelThemePool: 'color' });
    expect(localStorage.getItem('qel_app_theme')).toBe('ocean');
  });

  it.each([applyAppTheme, applyThemeAttributes])('an id that no theme has gives the first one: %o', async (apply) => {
    await loadThemeStyles('emerald');
    applyAppTheme('emerald');
    apply('midnight');
    expect(root.dataset.qelTheme).toBe('ocean');
    // Both fall back to the first theme on the page, but only applyAppTheme stores it.
    expect(localStorage.getItem('qel_app_theme')).toBe(apply === applyAppTheme ? 'ocean' : 'emerald');
  });

  it('the saved one is there before the first screen, with its colours and letters', async () => {
    localStorage.setItem('qel_app_theme', 'cyberpunk');
    // The store only fills in a theme-color tag that exists; it doesn't create one.
    const meta = document.head.appendChild(Object.assign(document.createElement('meta'), { name: 'theme-color' }));
    // The long patience lets the styles and letters win the race against the timer, so the checks
    // below don't depend on speed.
    await showSavedTheme(10_000);
    expect(root.dataset).toMatchObject({ qelTheme: 'cyberpunk', qelThemePool: 'stylized' });
    expect(value('accent')).toBe('#f472b6');
    expect(meta.content).toBe('#100520');
    expect(document.fonts.check("16px 'Russo One'", 'QЯ')).toBe(true);
    meta.remove();
  });

  it('a slower file does not cover a later choice, and nothing else flashes up meanwhile', async () => {
    const marks: (string | undefined)[] = [];
    const observer = new MutationObserver(() => marks.push(root.dataset.qelTheme));
    observer.observe(root, { attributeFilter: ['data-qel-theme'] });
    applyAppTheme('sakura');
    applyAppTheme('arctic');
    expect(root.dataset.qelTheme).toBe('ocean');
    // These calls join the loads already under way instead of starting new ones.
    await Promise.all([loadThemeStyles('sakura'), loadThemeStyles('arctic')]);
    // A single entry proves that "sakura" was never marked, whichever file came first.
    await expect.poll(() => marks).toEqual(['arctic']);
    expect(value('accent')).toBe('#67e8f9');
    observer.disconnect();
  });

  it('one that does not load leaves the one before, here and for the next start', async () => {
    const append = vi.spyOn(document.head, 'append').mockImplementationOnce((link) => {
      // The error has to come after append returns. Fired inside it, the load would be taken off
      // the list of arriving ones before being put there, and the finished promise would stay and
      // block the second try.
      queueMicrotask(() => (link as HTMLLinkElement).dispatchEvent(new Event('error')));
    });
    expect(await chooseAppTheme('violet')).toBe(false);
    expect([root.dataset.qelTheme, getSavedAppTheme()]).toEqual(['ocean', 'ocean']);
    append.mockRestore();
    expect(await chooseAppTheme('violet')).toBe(true);
    expect([root.dataset.qelTheme, getSavedAppTheme()]).toEqual(['violet', 'violet']);
  });

  it('two chosen one after the other that do not load leave the one before both', async () => {
    const links: HTMLLinkElement[] = [];
    const append = vi.spyOn(document.head, 'append').mockImplementation((link) => {
      links.push(link as HTMLLinkElement);
    });
    const choices = [chooseAppTheme('graphite'), chooseAppTheme('crimson')];
    // Both links are here already, since each choice runs up to its first await at once. The
    // failure of "graphite" finds "crimson" saved and changes nothing; that of "crimson" stores
    // again what the page still shows.
    for (const link of links) link.dispatchEvent(new Event('error'));
    await Promise.all(choices);
    append.mockRestore();
    expect([root.dataset.qelTheme, getSavedAppTheme()]).toEqual(['ocean', 'ocean']);
  });

  it('is shown but not announced when it cannot be stored', () => {
    const announced = vi.fn();
    window.addEventListener(THEME_CHANGE_EVENT, announced);
    vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
      throw new DOMException('Full', 'QuotaExceededError');
    });
    // An earlier test has loaded "arctic", so it shows at once and the return to "ocean" is a real
    // change.
    applyThemeAttributes('arctic');
    applyAppTheme('ocean');
    expect(root.dataset.qelTheme).toBe('ocean');
    expect(announced).not.toHaveBeenCalled();
    window.removeEventListener(THEME_CHANGE_EVENT, announced);
  });

  it('the readable font takes away letters, glow and scanlines, and survives a change of the theme', async () => {
    // Loaded beforehand, so that each theme applies within the call and its values can be read on
    // the next line.
    await Promise.all([loadThemeStyles('terminal'), loadThemeStyles('brutalist')]);
    applyAppTheme('terminal');
    expect(value('font-text')).toContain('JetBrains Mono');
    expect(value('screen-overlay')).toContain('gradient');

    setReadableFontPreference(true);
    expect(value('font-text')).not.toContain('JetBrains Mono');
    expect([value('screen-overlay'), value('text-glow'), value('chat-pattern')]).toEqual(['', '', 'none']);
    expect(value('accent')).toBe('#00ff66');

    applyAppTheme('brutalist');
    expect(value('font-display')).not.toContain('Russo One');
    expect(value('chat-pattern')).toBe('none');
  });
});

/** What a theme names itself, by its selector. */
function ownVariables(selector: string): Set<string> {
  // Imported rules sit in a sheet of their own, so each import is replaced by the rules behind it.
  // Rules inside other blocks, such as media queries, are not searched.
  const sheets = (list: Iterable<CSSStyleSheet>): CSSRule[] =>
    [...list]
      .flatMap((sheet) => [...sheet.cssRules])
      .flatMap((rule) => (rule instanceof CSSImportRule && rule.styleSheet ? sheets([rule.styleSheet]) : [rule]));
  const rules = sheets(document.styleSheets).filter(
    (rule): rule is CSSStyleRule => rule instanceof CSSStyleRule && rule.selectorText === selector,
  );
  return new Set(rules.flatMap((rule) => [...rule.style]).filter((name) => name.startsWith('--qel-')));
}

it.each(APP_THEMES.slice(1).map(({ id }) => id))('%s has a value of its own for every colour', async (id) => {
  // Until its stylesheet is in the document, the theme would seem to have no values at all.
  await loadThemeStyles(id);
  const own = ownVariables(`:root[data-qel-theme="${id}"]`);
  const colors = [...ownVariables(':root')].filter((name) => /accent|surface|-bg-|text-|border|bubble-out/.test(name));
  // Names that a theme may inherit although they look like colours: "--qel-danger-surface" matches
  // "surface" above but is excused by "danger".
  const shared = /font|type|depth|fill|well|bubble-in|danger|call/;
  expect(colors.filter((name) => !own.has(name) && !shared.test(name))).toEqual([]);
});
