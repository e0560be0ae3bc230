import type { ReactNode } from 'react';
import { renderTextWithLinks } from '../widgets/links/renderTextWithLinks';
import css from './MessageText.module.css';
import { splitMatches } from './search';

interface MessageTextProps {
  text: string;
  isOutgoing: boolean;
  /** What the row's mark says was searched for. */
  query: string;
}

/** A message's words, or a caption's: with links and what the search found. */
export function MessageText({ text, isOutgoing, query }: MessageTextProps) {
  return renderTextWithLinks(text, isOutgoing, (piece) => markMatches(piece, query));
}

/** Also for names of files. */
export function markMatches(text: string, query: string): ReactNode {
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
