import { nativeSetSystemBarColors } from '../../core/native/shellWindow';
import { browserStorage } from '../../core/native/storage';
import { createLatest } from '../../core/tools/latest';
import { oneOf, storedValue } from '../../core/tools/storedValue';
import { wait } from '../../core/tools/wait';
import { APP_THEMES, type AppThemeId, type AppThemePreset } from './appThemes';
import { isLightHexColor } from './lightHexColor';
import { applyReadableFontAttribute, getReadableFontPreference } from './readableFont';
import { hasThemeStyles, loadThemeStyles } from './themeStyles';

export const APP_THEME_STORAGE_KEY = 'qel_app_theme';
export const THEME_CHANGE_EVENT = 'qel-theme-change';

type Preset = AppThemePreset & { id: AppThemeId };

const THEME_BY_ID: ReadonlyMap<unknown, Preset> = new Map(APP_THEMES.map((preset) => [preset.id, preset]));

export function isValidAppThemeId(id: unknown): id is AppThemeId {
  return THEME_BY_ID.has(id);
}

export function getThemePreset(id: unknown): Preset {
  return THEME_BY_ID.get(id) ?? APP_THEMES[0];
}

const savedTheme = storedValue<AppThemeId>({
  storage: browserStorage,
  key: APP_THEME_STORAGE_KEY,
  form: oneOf(APP_THEMES.map(({ id }) => id)),
  otherwise: APP_THEMES[0].id,
});

export const getSavedAppTheme = savedTheme.load;

/** An earlier theme whose file was slower must not cover the one chosen last. */
const choices = createLatest();

/** Puts a theme on the page without storing it: at once, or as soon as its styles are there. */
export function applyThemeAttributes(id: unknown): void {
  const preset = getThemePreset(id);
  const { isLatest } = choices.begin();
  if (hasThemeStyles(preset.id)) mark(preset);
  else void loadThemeStyles(preset.id).then(() => isLatest() && hasThemeStyles(preset.id) && mark(preset));
}

function mark({ id, pool, themeColor }: Preset): void {
  const root = document.documentElement;
  root.dataset.qelTheme = id;
  root.dataset.qelThemePool = pool;
  applyReadableFontAttribute(getReadableFontPreference());
  document.querySelector('meta[name="theme-color"]')?.setAttribute('content', themeColor);
  nativeSetSystemBarColors(themeColor, isLightHexColor(themeColor));
}

/** Shows, stores and announces a theme. Where nothing can be stored, the page still shows it. */
export function applyAppTheme(id: unknown): void {
  const theme = getThemePreset(id).id;
  applyThemeAttributes(theme);
  if (savedTheme.save(theme)) window.dispatchEvent(new CustomEvent(THEME_CHANGE_EVENT, { detail: theme }));
}

/** Without a connection a theme can't be had: the one on the page stays, and false is returned. */
export async function chooseAppTheme(id: AppThemeId): Promise<boolean> {
  applyAppTheme(id);
  await loadThemeStyles(id);
  if (hasThemeStyles(id)) return true;
  if (getSavedAppTheme() === id) applyAppTheme(document.documentElement.dataset.qelTheme);
  return false;
}

/**
 * To wait for before the first screen is drawn, so that no other theme and no other letters flash up.
 * A slow connection doesn't hold the app back for long.
 */
export async function showSavedTheme(patienceMs = 800): Promise<void> {
  const theme = getSavedAppTheme();
  // Also stores it, in place of one that no longer exists.
  applyAppTheme(theme);
  if (hasThemeStyles(theme)) return;

  const patience = wait(patienceMs);
  await Promise.race([loadThemeStyles(theme).then(loadLetters), patience]);
}

async function loadLetters(): Promise<void> {
  const style = getComputedStyle(document.documentElement);
  const fonts = ['--qel-type-body', '--qel-type-title'].map((name) => style.getPropertyValue(name));
  await Promise.allSettled(fonts.map((font) => document.fonts.load(font, 'QЯ')));
}
