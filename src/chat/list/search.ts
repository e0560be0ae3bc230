import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Message } from '../../../protocol/records';
import type { TextRange } from '../../widgets/format/fold';
import { type Marks, NO_HITS } from './marks';
import type { MessageList } from './messageList';

export interface SearchState {
  isOpen: boolean;
  /** As typed. */
  query: string;
  /** Message ids, oldest first. */
  hits: readonly string[];
  currentId: string | null;
}

/** Searches the loaded messages. */
export interface Search {
  readonly store: StoreApi<SearchState>;
  open(): void;
  /** Forgets the query too. */
  close(): void;
  setQuery(query: string): void;
  nextSearchMatch(step: 1 | -1): void;
}

const CLOSED: SearchState = { isOpen: false, query: '', hits: [], currentId: null };

export function createSearch(list: MessageList, marks: StoreApi<Marks>, reveal: (messageId: string) => void): Search {
  const store = createStore<SearchState>(() => CLOSED);

  /** `isRequested`: the user asked for the hit, and may have scrolled away from it since it was last shown. */
  const change = (next: SearchState, isRequested = false) => {
    const { currentId } = store.getState();
    store.setState(next);
    const query = next.query.trim();
    marks.setState(query ? { query, hits: new Set(next.hits), currentHitId: next.currentId } : NO_HITS);
    if (next.currentId && (isRequested || next.currentId !== currentId)) reveal(next.currentId);
  };
  const setQuery = (query: string) => {
    const hits = findHits(list.store.getState().messages, query);
    const before = store.getState();
    const isNew = query !== before.query;
    change({ isOpen: true, query, hits, currentId: chooseHit(hits, isNew ? null : before) }, isNew);
  };

  list.store.subscribe(({ messages }, before) => {
    const { isOpen, query } = store.getState();
    if (isOpen && query && messages !== before.messages) setQuery(query);
  });

  return {
    store,
    open: () => store.setState({ isOpen: true }),
    close: () => change(CLOSED),
    setQuery,
    nextSearchMatch: (step) => {
      const state = store.getState();
      const { hits, currentId } = state;
      const next = (hits.indexOf(currentId ?? '') + step + hits.length) % hits.length;
      change({ ...state, currentId: hits[next] ?? null }, true);
    },
  };
}

/** The newest hit, also when a newer one arrives. Older pages and deletions keep the current hit if it still exists. */
function chooseHit(hits: readonly string[], before: Pick<SearchState, 'hits' | 'currentId'> | null): string | null {
  const newest = hits.at(-1) ?? null;
  const keepsCurrent = before?.currentId && hits.includes(before.currentId) && before.hits.includes(newest ?? '');
  return keepsCurrent ? before.currentId : newest;
}

/** "3/3"; nothing without a query. */
export function describePosition({ query, hits, currentId }: SearchState): string {
  return query.trim() && `${hits.indexOf(currentId ?? '') + 1}/${hits.length}`;
}

function findHits(messages: readonly Message[], query: string): string[] {
  const pattern = matcher(query);
  if (!pattern) return [];
  return messages.filter((message) => searchedTexts(message).some((text) => pattern.test(text))).map(({ id }) => id);
}

function searchedTexts({ text, fileName, forwardedFrom, pollData }: Message): string[] {
  const poll = pollData ? [pollData.question, ...pollData.options.map((option) => option.text)] : [];
  return [text, fileName, forwardedFrom ?? '', ...poll];
}

/** One rule for finding and for marking what was found: a literal match in any letter case. */
function matcher(query: string, flags = ''): RegExp | null {
  const trimmed = query.trim();
  return trimmed ? new RegExp(trimmed.replace(/[.*+?^${}()|[\]\\/]/g, '\\$&'), `iu${flags}`) : null;
}

/** Where the query first stands in a text. */
export function findMatch(text: string, query: string): TextRange | undefined {
  const match = matcher(query)?.exec(text);
  return match ? { start: match.index, end: match.index + match[0].length } : undefined;
}

/** Each mark is an element, and a text may be one letter repeated thousands of times. */
const MAX_MARKS = 200;

/** Splits a text into pieces; those at odd indexes are the matches. */
export function splitMatches(text: string, query: string): string[] {
  const pattern = matcher(query, 'g');
  if (!pattern) return [text];
  const pieces: string[] = [];
  let done = 0;
  for (const { 0: found, index } of text.matchAll(pattern)) {
    if (pieces.length === 2 * MAX_MARKS) break;
    pieces.push(text.slice(done, index), found);
    done = index + found.length;
  }
  return [...pieces, text.slice(done)];
}
