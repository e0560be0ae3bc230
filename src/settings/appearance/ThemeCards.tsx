/*
 * Draws one card per theme and marks the current one. On mounting it also starts loading the
 * styles of all themes.
 */
import { useEffect } from 'react';
import { APP_THEMES } from '../themes/appThemes';
import { loadThemeStyles } from '../themes/themeStyles';
import { useAppTheme } from '../themes/useAppTheme';
import { ThemeCard } from './ThemeCard';
import css from './ThemeCards.module.css';

export function ThemeCards({ compact }: { compact: boolean }) {
  const [current, choose] = useAppTheme();

  // People try one after the other: each should be there when it is touched.
  useEffect(() => {
    // The loads run side by side and nobody waits for them; the cards are drawn meanwhile.
    for (const { id } of APP_THEMES) void loadThemeStyles(id);
  }, []);

  return (
    <div className={compact ? css.grid : `${css.grid} ${css.wide}`}>
      {APP_THEMES.map((theme) => (
        <ThemeCard
          key={theme.id}
          theme={theme}
          isCurrent={theme.id === current}
          onChoose={() => void choose(theme.id)}
        />
      ))}
    </div>
  );
}
