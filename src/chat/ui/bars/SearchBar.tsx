import { ChevronDown, ChevronUp, Search as Magnifier, X } from 'lucide-react';
import { useStore } from 'zustand';
import { Icon } from '../../../widgets/kit/Icon';
import { IconButton } from '../../../widgets/kit/IconButton';
import { TextField } from '../../../widgets/kit/TextField';
import { useBackHandler } from '../../../widgets/overlays/useBackHandler';
import { useEscapeHandler } from '../../../widgets/overlays/useEscapeHandler';
import { describePosition, type Search } from '../../list/search';
import css from './SearchBar.module.css';

export function SearchBar({ search }: { search: Search }) {
  const state = useStore(search.store);
  const position = describePosition(state);
  const hasHits = state.hits.length > 0;
  useBackHandler(true, search.close);
  useEscapeHandler(true, search.close);

  return (
    <search className={css.bar}>
      <TextField
        className={css.field}
        autoFocus
        enterKeyHint="search"
        placeholder="Поиск в сообщениях..."
        aria-label="Поиск в сообщениях"
        prefix={<Icon of={Magnifier} size={20} />}
        suffix={
          state.query && <IconButton icon={X} label="Очистить поиск" size="small" onClick={() => search.setQuery('')} />
        }
        value={state.query}
        onChange={search.setQuery}
      />
      {position && (
        <>
          <output className={css.position}>{position}</output>
          <IconButton
            icon={ChevronUp}
            label="Предыдущее совпадение"
            title="Предыдущее"
            disabled={!hasHits}
            onClick={() => search.step(-1)}
          />
          <IconButton
            icon={ChevronDown}
            label="Следующее совпадение"
            title="Следующее"
            disabled={!hasHits}
            onClick={() => search.step(1)}
          />
        </>
      )}
    </search>
  );
}
