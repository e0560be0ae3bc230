import type { ReactNode } from 'react';
import { joinBlanks } from '../../../protocol/untrusted';
import { excerpt, excerptFileName, fileEnding } from '../../core/tools/excerpt';
import type { TextRange } from './fold';
import css from './OneLine.module.css';

interface OneLineProps {
  text: string;
  /** The text is the name of a file, or ends with one. Its ending stays visible. */
  isFileName?: boolean;
  /** Draws a range of the text, with search hits for example. */
  render?: (text: string, shown: TextRange) => ReactNode;
}

const renderPlain = (text: string, { start, end }: TextRange) => text.slice(start, end);

/**
 * Somebody's name or words in one line: in their own direction, and cut with an ellipsis. It takes up to the whole width
 * of its parent; beside other words, make the parent a flex row.
 */
export function OneLine({ text, isFileName = false, render = renderPlain }: OneLineProps) {
  const shown = joinBlanks(isFileName ? excerptFileName(text) : excerpt(text));
  const end = shown.length;
  const cut = isFileName ? end - fileEnding(shown).length : end;
  if (cut === end) {
    return (
      <bdi dir="auto" className={css.line}>
        {render(shown, { start: 0, end })}
      </bdi>
    );
  }
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: a button around it would be called "Счёт .pdf", with a blank
    <bdi dir="auto" aria-label={shown} className={css.fileName}>
      <span className={css.start}>{render(shown, { start: 0, end: cut })}</span>
      <span className={css.ending}>{render(shown, { start: cut, end })}</span>
    </bdi>
  );
}
