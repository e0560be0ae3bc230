/*
 * Draws a button that presents one theme: a miniature chat on top, then the name, a check mark if
 * it is current, and the description. The texts and swatches come with `theme`, the look comes
 * from `THEME_PREVIEWS`. Colours are set as inline styles, so a card shows its own theme whichever
 * one the page wears. It keeps no state: the parent says what is current and acts on the click.
 */
import { Check } from 'lucide-react';
import { Icon } from '../../widgets/kit/Icon';
import type { APP_THEMES } from '../themes/appThemes';
import { THEME_PREVIEWS, type ThemePreview } from '../themes/themePreviews';
import css from './ThemeCard.module.css';

interface ThemeCardProps {
  theme: (typeof APP_THEMES)[number];
  isCurrent: boolean;
  onChoose: () => void;
}

/** A small window into a theme, in its own colours and letters. */
export function ThemeCard({ theme, isCurrent, onChoose }: ThemeCardProps) {
  // There is no fallback, so every theme in the list needs a preview under its id.
  const preview = THEME_PREVIEWS[theme.id];
  return (
    <button
      type="button"
      className={css.card}
      aria-pressed={isCurrent}
      title={`${theme.name}\n${theme.description}`}
      onClick={onChoose}
      data-qel-theme-option={theme.id}
    >
      <Preview {...preview} swatches={theme.swatches} />
      <span className={css.title}>
        <b style={{ fontFamily: preview.fontFamily }}>{theme.name}</b>
        {isCurrent && (
          <span className={css.check}>
            <Icon of={Check} size={12} />
          </span>
        )}
      </span>
      <small className={css.description}>{theme.description}</small>
    </button>
  );
}

/**
 * Built of `span` and `i` because it sits inside a button, where HTML allows no block elements. A
 * swatch's colour is also its React key, so the colours within one theme must differ.
 */
function Preview({ swatches, ...look }: ThemePreview & { swatches: readonly string[] }) {
  const { bg, surface, border, radius, shadow, accent, patternCss } = look;
  return (
    <span className={css.view} style={{ background: bg, border, borderRadius: radius, boxShadow: shadow }}>
      {patternCss && <span className={css.pattern} style={{ backgroundImage: patternCss }} />}
      <span className={css.bar} style={{ background: surface }}>
        <i className={css.accent} style={{ background: accent }} />
        {swatches.map((color) => (
          <i key={color} className={css.swatch} style={{ background: color }} />
        ))}
      </span>
      <span className={css.incoming} style={{ background: look.bubbleIn, border, borderRadius: radius }}>
        <i className={css.line} />
      </span>
      <span className={css.outgoing} style={{ background: look.bubbleOut, borderRadius: radius }}>
        <i className={css.line} style={{ background: look.bubbleOutText }} />
      </span>
    </span>
  );
}
