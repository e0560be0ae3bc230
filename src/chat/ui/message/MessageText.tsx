import type { ReactNode } from 'react';
import { LongText } from '../../../widgets/format/LongText';
import { renderTextWithLinks } from '../../../widgets/links/renderTextWithLinks';
import { findMatch, splitMatches } from '../../list/search';
import css from './MessageText.module.css';

interface MessageTextProps {
  text: string;
  isOutgoing: boolean;
  /** What the row's mark says was searched for. */
  query: string;
  /** The list's `follow.stay`: a text that grows must not carry its reader to the end. */
  onUnfold: () => void;
}

/** A message's words, or a caption's: with links and what the search found. Give its paragraph `dir="auto"`. */
export function MessageText({ text, isOutgoing, query, onUnfold }: MessageTextProps) {
  const mark = (piece: string) => markMatches(piece, query);
  return (
    <LongText
      text={text}
      find={(whole) => findMatch(whole, query)}
      render={(whole, shown) => renderTextWithLinks(whole, isOutgoing, mark, shown)}
      onUnfold={onUnfold}
    />
  );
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
