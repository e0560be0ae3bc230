import { Fragment, type MouseEvent, type ReactNode } from 'react';
import { dropDirectionMarks } from '../../../../protocol/untrusted';
import type { TextRange } from '../../format/fold';
import { splitLinks, type TextPart } from './links';
import css from './links.module.css';

/**
 * A message's text with its links. `decorate` may dress every visible piece, as the search does with its
 * marks, so that links end at the same place with and without it. A link that `shown` cuts keeps its whole address.
 */
export function renderTextWithLinks(
  text: string,
  isOutgoing: boolean,
  decorate: (text: string) => ReactNode = (piece) => piece,
  { start, end }: TextRange = { start: 0, end: text.length },
): ReactNode {
  const parts = splitLinks(text, end).filter((part) => part.start < end && part.start + part.text.length > start);
  if (!parts.some((part) => part.isLink)) return decorate(text.slice(start, end));

  const shownOf = (part: TextPart) => part.text.slice(Math.max(0, start - part.start), end - part.start);
  const className = isOutgoing ? css.outgoing : css.incoming;
  return parts.map((part) =>
    part.isLink ? (
      <a
        key={part.start}
        // Apart from the text around it, which may run backwards: a link has to open what it reads.
        dir="ltr"
        className={className}
        href={dropDirectionMarks(part.text)}
        target="_blank"
        rel="noopener noreferrer"
        onClick={keepClick}
      >
        {decorate(dropDirectionMarks(shownOf(part)))}
      </a>
    ) : (
      <Fragment key={part.start}>{decorate(shownOf(part))}</Fragment>
    ),
  );
}

/** The row below must not take the click for its own. */
function keepClick(event: MouseEvent) {
  event.stopPropagation();
}
