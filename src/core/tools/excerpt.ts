/** More than any script or flag needs on one letter. Invisible characters count too: they don't end a stack of marks. */
const LONG_RUN_OF_MARKS = /([\p{M}\p{Cf}]{8})[\p{M}\p{Cf}]+/gu;

/** A quick first look, many times faster than the exact one: plain Latin and Cyrillic hold no marks. */
const MAYBE_LONG_RUN = /[^ -~А-я]{9}/;

/** More than fits into one line of the widest screen. */
const LINE_LENGTH = 200;

/** For display only: thousands of marks on one letter take seconds to lay out, and cover their neighbours. */
export function capMarks(text: string): string {
  return MAYBE_LONG_RUN.test(text) ? text.replace(LONG_RUN_OF_MARKS, '$1') : text;
}

/** The nearest place at or before `index` that doesn't cut an emoji's surrogate pair in two. */
export function characterBoundary(text: string, index: number): number {
  return (text.codePointAt(index - 1) ?? 0) > 0xffff ? index - 1 : index;
}

/** Each turns the text around until another mark ends it, which the start of a text may lack. */
const OPEN_DIRECTIONS = /[\u202a-\u202e\u2066-\u2069]/g;

/** As long as ".application". Of an endless one, the last letters are enough. */
const MAX_ENDING = 12;

/** ".exe", if a file's name ends so. */
export function fileEnding(name: string): string {
  const dot = name.lastIndexOf('.');
  const ending = dot < 0 ? '' : name.slice(dot);
  // One expression for both questions would take seconds for a stranger's endless word.
  if (/\s/.test(ending) || !/\p{L}/u.test(ending)) return '';
  return name.slice(characterBoundary(name, Math.max(dot, name.length - MAX_ENDING)));
}

/** The start of a text, for previews. An ellipsis in CSS is not enough: the browser lays out what it hides, too. */
export function excerpt(text: string, length = LINE_LENGTH): string {
  return cut(text, length, '');
}

/** The same for the name of a file. What it does when it is opened hangs on its ending alone, so that stays visible. */
export function excerptFileName(name: string, length = LINE_LENGTH): string {
  return cut(name, length, fileEnding(name));
}

function cut(text: string, length: number, ending: string): string {
  const shown = text.length > length ? `${text.slice(0, characterBoundary(text, length))}…${ending}` : text;
  return capMarks(shown.replace(OPEN_DIRECTIONS, ''));
}
