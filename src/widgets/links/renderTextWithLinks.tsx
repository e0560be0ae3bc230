import { Fragment, type MouseEvent, type ReactNode } from 'react';
import { splitLinks } from './links';
import css from './links.module.css';

/**
 * A message's text with its links. `decorate` may dress every visible piece, as the search does with its
 * marks, so that links end at the same place with and without it.
 */
export function renderTextWithLinks(
  text: string,
  isOutgoing: boolean,
  decorate: (text: string) => ReactNode = (piece) => piece,
): ReactNode {
  const parts = splitLinks(text);
  if (!parts.some((part) => part.isLink)) return decorate(text);

  const className = isOutgoing ? css.outgoing : css.incoming;
  return parts.map((part) =>
    part.isLink ? (
      <a
        key={part.start}
        className={className}
        href={part.text}
        target="_blank"
        rel="noopener noreferrer"
        onClick={keepClick}
      >
        {decorate(part.text)}
      </a>
    ) : (
      <Fragment key={part.start}>{decorate(part.text)}</Fragment>
    ),
  );
}

/** The row below must not take the click for its own. */
function keepClick(event: MouseEvent) {
  event.stopPropagation();
}
