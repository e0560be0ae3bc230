/*
 * Gives a component the current theme and a way to choose another. Choices made in this page come
 * back through THEME_CHANGE_EVENT and only update the state, as the store handles the page; those
 * of other pages come through the storage event and must be applied here too.
 */
import { useEffect, useState } from 'react';
import { showNotice } from '../../widgets/notices/notices';
import type { AppThemeId } from './appThemes';
import {
  APP_THEME_STORAGE_KEY,
  applyThemeAttributes,
  chooseAppTheme,
  getSavedAppTheme,
  getThemePreset,
  isValidAppThemeId,
  THEME_CHANGE_EVENT,
} from './themeStore';

/** The device's theme, followed also when another open page changes it, and how to choose one. */
export function useAppTheme(): [theme: AppThemeId, choose: (id: unknown) => Promise<void>] {
  const [theme, setTheme] = useState(getSavedAppTheme);

  useEffect(() => {
    const saved = getSavedAppTheme();
    setTheme(saved);
    applyThemeAttributes(saved);

    const followPage = (event: Event) => {
      const id = (event as CustomEvent<unknown>).detail;
      if (isValidAppThemeId(id)) setTheme(id);
    };
    const followOtherPages = ({ key, newValue }: StorageEvent) => {
      // A removed entry has null as its new value and is ignored, so the theme shown stays.
      if (key !== APP_THEME_STORAGE_KEY || !isValidAppThemeId(newValue)) return;
      setTheme(newValue);
      applyThemeAttributes(newValue);
    };
    window.addEventListener(THEME_CHANGE_EVENT, followPage);
    window.addEventListener('storage', followOtherPages);
    return () => {
      window.removeEventListener(THEME_CHANGE_EVENT, followPage);
      window.removeEventListener('storage', followOtherPages);
    };
  }, []);

  const choose = async (id: unknown) => {
    const chosen = getThemePreset(id).id;
    // Set before the load, so the choice shows at once; after a failure the saved theme replaces
    // it, which may be a later choice.
    setTheme(chosen);
    if (await chooseAppTheme(chosen)) return;
    setTheme(getSavedAppTheme());
    showNotice('Тема не загрузилась. Проверьте подключение к интернету.', 'error');
  };
  return [theme, choose];
}
