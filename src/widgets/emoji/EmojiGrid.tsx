/*
 * Shows emojis under tabs and reports the pressed one to its parent. The recent list is read from
 * the session's storage when the grid mounts, then kept in state; each choice saves the emoji,
 * takes the returned list as the new state and only then calls `onSelectEmoji`. The tabs are
 * rebuilt on each render, so the recent tab appears as soon as there is something to show in it.
 */
import { Clock, Star } from 'lucide-react';
import { useState } from 'react';
import { classes } from '../kit/classes';
import { Icon } from '../kit/Icon';
import { walkButtons } from '../kit/walkButtons';
import { useSession } from '../session/SessionProvider';
import css from './EmojiGrid.module.css';
import { type EmojiCategory, POPULAR_EMOJIS, RUEMOJI_CATEGORIES } from './emojis';
import { loadRecentEmojis, saveRecentEmoji } from './recentEmojis';

interface EmojiGridProps {
  onSelectEmoji: (emoji: string) => void;
  /** Larger keys for a finger, in a lower grid. */
  compact?: boolean;
}

/** All emojis by kind, and first those that this person used last. */
export function EmojiGrid({ onSelectEmoji, compact = false }: EmojiGridProps) {
  const { store, environment } = useSession();
  const userId = store.getState().user?.id;
  const [recent, setRecent] = useState(() => loadRecentEmojis(environment.storage, userId));
  // Decided once, at mount. Somebody without recent emojis starts at 'popular' and stays there
  // after the first choice, though the recent tab then appears in front.
  const [tabId, setTabId] = useState(recent.length > 0 ? 'recent' : 'popular');
  // The step that the grid hands to `walkButtons`, where the row of tabs hands over 1.
  const columns = compact ? 7 : 8;

  const tabs: EmojiCategory[] = [
    ...(recent.length > 0 ? [{ id: 'recent', icon: Clock, name: 'Недавние', emojis: recent }] : []),
    { id: 'popular', icon: Star, name: 'Популярные', emojis: POPULAR_EMOJIS },
    ...RUEMOJI_CATEGORIES,
  ];
  // `find` may return undefined as far as the types know, hence the empty tab. A choice made in
  // the recent tab reorders that grid at once, with the pressed emoji first.
  const { name, emojis } = tabs.find((tab) => tab.id === tabId) ?? { name: '', emojis: [] };

  const choose = (emoji: string) => {
    // The list comes back even when storing fails, so the recent tab works for as long as the grid
    // is mounted.
    setRecent(saveRecentEmoji(environment.storage, userId, emoji));
    onSelectEmoji(emoji);
  };

  // The panel's key is the tab id, so React builds a new panel for each tab instead of reusing the
  // old one with its scroll position. In both rows just one button has tabIndex 0 at first.
  return (
    <div>
      <div role="tablist" aria-label="Смайлики" className={css.tabs} onKeyDown={(event) => walkButtons(event, 1)}>
        {tabs.map((tab) => (
          <button
            key={tab.id}
            type="button"
            role="tab"
            title={tab.name}
            aria-label={tab.name}
            aria-selected={tab.id === tabId}
            tabIndex={tab.id === tabId ? 0 : -1}
            className={css.tab}
            onClick={() => setTabId(tab.id)}
          >
            <Icon of={tab.icon} size={20} />
          </button>
        ))}
      </div>
      <h3 className={css.head}>
        {name} <span>{emojis.length}</span>
      </h3>
      <div
        key={tabId}
        role="tabpanel"
        aria-label={name}
        className={classes(css.grid, compact ? css.compact : css.wide)}
        onKeyDown={(event) => walkButtons(event, columns)}
      >
        {emojis.map((emoji, index) => (
          <button
            key={emoji}
            type="button"
            tabIndex={index > 0 ? -1 : 0}
            className={css.emoji}
            onClick={() => choose(emoji)}
          >
            {emoji}
          </button>
        ))}
      </div>
    </div>
  );
}
