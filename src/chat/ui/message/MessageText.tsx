import type { ReactNode } from 'react';
import { excerpt } from '../../../core/tools/excerpt';
import type { TextRange } from '../../../widgets/format/fold';
import { LongText } from '../../../widgets/format/LongText';
import { OneLine } from '../../../widgets/format/OneLine';
import { renderTextWithLinks } from '../../../widgets/messages/links/renderTextWithLinks';
import { findMatch, splitMatches } from '../../list/search';
import { useMessagePolicy } from '../useChat';
import css from './MessageText.module.css';

interface MessageTextProps {
  text: string;
  isOutgoing: boolean;
  /** The search query, from `useRowMark`. */
  query: string;
  /** The list's `follow.stay`: unfolding a text must not scroll the list to its end. */
  onUnfold: () => void;
}

/** A message's text or caption, with links and search hits. Give its paragraph `dir="auto"`. */
export function MessageText({ text, isOutgoing, query, onUnfold }: MessageTextProps) {
  const mark = (piece: string) => renderHighlightSegment(piece, query);
  return (
    <LongText
      text={text}
      find={query ? (whole) => findMatch(whole, query) : undefined}
      render={(whole, shown) => renderTextWithLinks(whole, isOutgoing, mark, shown)}
      onUnfold={onUnfold}
    />
  );
}

interface HighlightedNameProps {
  name: string;
  query: string;
}

/** The name of a person, shortened, with search hits where the layout marks them in names. */
export function HighlightedName({ name, query }: HighlightedNameProps) {
  const { highlightsNames } = useMessagePolicy();
  return renderHighlightSegment(excerpt(name), highlightsNames ? query : '');
}

/** The same for a file, in one line that keeps its ending. */
export function HighlightedFileName({ name, query }: HighlightedNameProps) {
  const { highlightsNames } = useMessagePolicy();
  const marked = highlightsNames ? query : '';
  return <OneLine isFileName text={name} render={(text, shown) => renderHighlightSegment(text, marked, shown)} />;
}

/** A hit may begin before the shown range, and end behind it. */
function renderHighlightSegment(text: string, query: string, shown: TextRange = { start: 0, end: text.length }) {
  const pieces = splitMatches(text, query);
  if (pieces.length === 1) return text.slice(shown.start, shown.end);
  let end = 0;
  return pieces.map((whole, index): ReactNode => {
    const start = end;
    end += whole.length;
    const piece = text.slice(Math.max(start, shown.start), Math.min(end, shown.end));
    if (index % 2 === 0 || !piece) return piece;
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: pieces of one text
      <mark key={index} className={css.found}>
        {piece}
      </mark>
    );
  });
}
