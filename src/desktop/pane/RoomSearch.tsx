import { useEffect, useEffectEvent, useRef } from 'react';
import { useStore } from 'zustand';
import type { Search } from '../../chat/list/search';
import { SearchBar, type SearchBarTexts } from '../../chat/ui/bars/SearchBar';
import { Button } from '../../widgets/kit/Button';
import { useFrame } from '../frame';
import { isFindShortcut } from './findShortcut';
import css from './RoomSearch.module.css';

const TEXTS = {
  placeholder: 'Поиск в чате...',
  label: 'Поиск в чате',
  previousTitle: 'Предыдущее совпадение (▲)',
  nextTitle: 'Следующее совпадение (▼)',
} satisfies SearchBarTexts;

interface RoomSearchProps {
  search: Search;
  isChatInFront: boolean;
  /** The bar has closed while it had the focus. */
  onClosed: () => void;
}

/** The search bar of the open chat, and Ctrl+F, which opens it. */
export function RoomSearch({ search, isChatInFront, onClosed }: RoomSearchProps) {
  const { go } = useFrame();
  const isOpen = useStore(search.store, (state) => state.isOpen);
  const place = useRef<HTMLDivElement>(null);
  const wasOpen = useRef(isOpen);

  useEffect(() => {
    const handleFindShortcut = (event: KeyboardEvent) => {
      // A dialog keeps the focus, and the browser's own search is of more use there.
      if (!isFindShortcut(event) || document.querySelector('[aria-modal="true"]')) return;
      event.preventDefault();
      go({ kind: 'collapseCall' });
      search.open();
      // A bar that is only opening takes the focus by itself.
      const field = place.current?.querySelector('input');
      field?.focus();
      field?.select();
    };
    window.addEventListener('keydown', handleFindShortcut);
    return () => window.removeEventListener('keydown', handleFindShortcut);
  }, [search, go]);

  const reportClosed = useEffectEvent(onClosed);
  useEffect(() => {
    if (wasOpen.current && !isOpen && document.activeElement === document.body) reportClosed();
    wasOpen.current = isOpen;
  }, [isOpen]);

  if (!isOpen || !isChatInFront) return null;
  return (
    <div ref={place} className={css.place}>
      <SearchBar search={search} texts={TEXTS} stepsOnEnter>
        <Button look="plain" size="small" className={css.close} onClick={search.close}>
          Закрыть
        </Button>
      </SearchBar>
    </div>
  );
}
