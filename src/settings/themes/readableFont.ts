import { browserStorage } from '../../core/native/storage';
import { flag, storedValue } from '../../core/tools/storedValue';

export const READABLE_FONT_STORAGE_KEY = 'qel_readable_font';
export const READABLE_FONT_CHANGE_EVENT = 'qel-readable-font-change';

const stored = storedValue({
  storage: browserStorage,
  key: READABLE_FONT_STORAGE_KEY,
  form: { ...flag, read: (text) => text === '1' || text === 'true' },
  otherwise: false,
});

export const getReadableFontPreference = stored.load;

/** The themes' stylesheets leave out their ornaments while the page has this mark. */
export function applyReadableFontAttribute(readable: boolean): void {
  if (readable) document.documentElement.dataset.qelReadableFont = 'true';
  else delete document.documentElement.dataset.qelReadableFont;
}

/** Shows, stores and announces the choice. Where nothing can be stored, the page still shows it. */
export function setReadableFontPreference(choice: unknown): void {
  const readable = Boolean(choice);
  applyReadableFontAttribute(readable);
  if (stored.save(readable)) {
    window.dispatchEvent(new CustomEvent(READABLE_FONT_CHANGE_EVENT, { detail: readable }));
  }
}
