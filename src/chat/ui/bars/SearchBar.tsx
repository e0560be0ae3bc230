import { ChevronDown, ChevronUp } from 'lucide-react';
import type { KeyboardEvent, ReactNode } from 'react';
import { useStore } from 'zustand';
import { FilterField } from '../../../widgets/fields/FilterField';
import { IconButton } from '../../../widgets/kit/IconButton';
import { useDismissal } from '../../../widgets/overlays/useDismissal';
import { describePosition, type Search } from '../../list/search';
import css from './SearchBar.module.css';

export interface SearchBarTexts {
  placeholder: string;
  /** Read aloud for the field. */
  label: string;
  previousTitle: string;
  nextTitle: string;
}

interface SearchBarProps {
  search: Search;
  texts: SearchBarTexts;
  /** Enter goes to the next match, Shift+Enter to the previous one. */
  stepsOnEnter?: boolean;
  /** Stands at the end of the bar. */
  children?: ReactNode;
}

/** Searches the loaded messages. Mount it while the search is open: it takes the focus, Escape and the back button. */
export function SearchBar({ search, texts, stepsOnEnter, children }: SearchBarProps) {
  const state = useStore(search.store);
  const position = describePosition(state);
  const hasHits = state.hits.length > 0;
  useDismissal(true, search.close);

  const stepOnEnter = (event: KeyboardEvent) => {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    search.nextSearchMatch(event.shiftKey ? -1 : 1);
  };

  return (
    <search className={css.bar}>
      <FilterField
        className={css.field}
        autoFocus
        enterKeyHint="search"
        placeholder={texts.placeholder}
        label={texts.label}
        clearLabel="Очистить поиск"
        value={state.query}
        onChange={search.setQuery}
        onKeyDown={stepsOnEnter ? stepOnEnter : undefined}
      />
      {position && (
        <>
          <output className={css.position}>{position}</output>
          <IconButton
            icon={ChevronUp}
            label="Предыдущее совпадение"
            title={texts.previousTitle}
            disabled={!hasHits}
            onClick={() => search.nextSearchMatch(-1)}
          />
          <IconButton
            icon={ChevronDown}
            label="Следующее совпадение"
            title={texts.nextTitle}
            disabled={!hasHits}
            onClick={() => search.nextSearchMatch(1)}
          />
        </>
      )}
      {children}
    </search>
  );
}
