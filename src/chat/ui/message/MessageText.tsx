import type { ReactNode } from 'react';
import { excerpt } from '../../../core/tools/excerpt';
import { LongText } from '../../../widgets/format/LongText';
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

/** The name of a file or person, shortened, with search hits where the layout marks them in names. */
export function HighlightedName({ name, query }: { name: string; query: string }) {
  const { highlightsNames } = useMessagePolicy();
  return renderHighlightSegment(excerpt(name), highlightsNames ? query : '');
}

function renderHighlightSegment(text: string, query: string): ReactNode {
  const pieces = splitMatches(text, query);
  if (pieces.length === 1) return text;
  return pieces.map((piece, index) =>
    index % 2 === 0 ? (
      piece
    ) : (
      // biome-ignore lint/suspicious/noArrayIndexKey: pieces of one text
      <mark key={index} className={css.found}>
        {piece}
      </mark>
    ),
  );
}
