import { capMarks, characterBoundary } from '../../core/tools/excerpt';

export interface TextRange {
  start: number;
  end: number;
}

/** Up to this size a text is shown whole. */
const UNFOLDED = { length: 2000, lines: 60 };
/** The same while something is found in it: that has to be in sight, and phones are small. */
const UNFOLDED_WITH_HIT = { length: 1000, lines: 30 };
/** What is shown of a larger one: so much less that unfolding is always worth the tap. */
const FOLDED = { length: 240, lines: 10 };
/** What is shown before the place that a search found. */
const LEAD_LENGTH = 60;

/** What is searched for runs while a text is folded: searching all of fifty long texts delays the chat. */
const HEAD_LENGTH = 4000;

const MAX_BLANK_LINES = 5;
const MAX_WEB_FONT_LENGTH = 3000;

/** For display only: without endless runs of marks and of blank lines. */
export function capRuns(text: string): string {
  const longest = '\n'.repeat(MAX_BLANK_LINES + 1);
  return capMarks(text).replace(/\n\s*\n/g, (gap) =>
    gap.split('\n', longest.length + 1).length > longest.length ? longest : gap,
  );
}

/**
 * A folded text, and the part of it to lay out. Runs are capped only as far as that part reaches;
 * the rest is kept up to its first white space, because a link that begins in the part needs its whole address.
 */
export function foldStart(written: string): { text: string; shown: TextRange } {
  const head = written.slice(0, characterBoundary(written, HEAD_LENGTH));
  const capped = capRuns(head);
  const afterHead = written.slice(head.length);
  const space = afterHead.search(/[ \n]/);
  const rest = space < 0 ? afterHead : afterHead.slice(0, space + 1);
  return {
    text: capped === head ? written.slice(0, head.length + rest.length) : capped + rest,
    shown: rest ? { start: 0, end: endOf(capped, 0, FOLDED) } : foldText(capped),
  };
}

/** The part of a text to lay out until the reader asks for the rest: its start, or the place around `found`. */
export function foldText(text: string, found?: TextRange): TextRange {
  if (endOf(text, 0, found ? UNFOLDED_WITH_HIT : UNFOLDED) === text.length) return { start: 0, end: text.length };
  const end = endOf(text, 0, FOLDED);
  if (!found || found.end <= end) return { start: 0, end };

  const lineStart = text.lastIndexOf('\n', found.start) + 1;
  const start = characterBoundary(text, Math.max(lineStart, found.start - LEAD_LENGTH));
  return { start, end: endOf(text, start, FOLDED) };
}

function endOf(text: string, start: number, { length, lines }: typeof FOLDED): number {
  const piece = text
    .slice(start, start + length)
    .split('\n', lines)
    .join('\n');
  return characterBoundary(text, start + piece.length);
}

/**
 * The `font-family` for a text that is laid out whole. Our fonts keep Cyrillic letters and punctuation in different
 * files, and the time to lay out a text that alternates between them grows with the square of its length.
 */
export function fontFor(text: string): string | undefined {
  return text.length > MAX_WEB_FONT_LENGTH ? 'var(--qel-font-system)' : undefined;
}
