import { browserStorage } from '../../core/native/storage';

export const READABLE_FONT_STORAGE_KEY = 'qel_readable_font';
export const READABLE_FONT_CHANGE_EVENT = 'qel-readable-font-change';

export function getReadableFontPreference(): boolean {
  return ['1', 'true'].includes(browserStorage.getItem(READABLE_FONT_STORAGE_KEY) ?? '');
}

/** The themes' stylesheets leave out their ornaments while the page has this mark. */
export function applyReadableFontAttribute(readable: boolean): void {
  if (readable) document.documentElement.dataset.qelReadableFont = 'true';
  else delete document.documentElement.dataset.qelReadableFont;
}

/** Shows, stores and announces the choice. Where nothing can be stored, the page still shows it. */
export function setReadableFontPreference(choice: unknown): void {
  const readable = Boolean(choice);
  applyReadableFontAttribute(readable);
  try {
    browserStorage.setItem(READABLE_FONT_STORAGE_KEY, readable ? '1' : '0');
    window.dispatchEvent(new CustomEvent(READABLE_FONT_CHANGE_EVENT, { detail: readable }));
  } catch {
    // The choice lasts until the page closes.
  }
}
