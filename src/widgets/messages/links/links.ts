const URL_PATTERN = /https?:\/\/[^\s<>"'`]+/gi;
const SCHEME_ONLY = /^https?:\/\/$/i;

/** Signs that end a sentence, not an address. */
const SIMPLE_TRAILING_PUNCT = '.,!?;:';

/** Closing brackets belong to an address only while their opening ones stand in it too. */
const BALANCED_TRAILING_PAIRS: Record<string, string> = { ')': '(', ']': '[', '}': '{' };

export interface TextPart {
  text: string;
  isLink: boolean;
  /** Where it begins in the whole text. */
  start: number;
}

/** Cuts a text into plain pieces and addresses; together they give the text back. From `until` on, all is plain. */
export function splitLinks(text: string, until = text.length): TextPart[] {
  const parts: TextPart[] = [];
  let done = 0;
  const add = (end: number, isLink: boolean) => {
    if (end > done) parts.push({ text: text.slice(done, end), isLink, start: done });
    done = end;
  };
  for (const match of text.matchAll(URL_PATTERN)) {
    if (match.index >= until) break;
    const { cleanUrl } = splitUrlAndTrailing(match[0]);
    if (SCHEME_ONLY.test(cleanUrl)) continue;
    add(match.index, false);
    add(match.index + cleanUrl.length, true);
  }
  add(text.length, false);
  return parts;
}

function splitUrlAndTrailing(match: string): { cleanUrl: string; trailing: string } {
  const ending = match.charAt(match.length - 1);
  if (!SIMPLE_TRAILING_PUNCT.includes(ending) && !(ending in BALANCED_TRAILING_PAIRS)) {
    return { cleanUrl: match, trailing: '' };
  }
  // Counted once and kept up to date: a text of thousands of brackets must not hold up the chat.
  const surplus = new Map(
    Object.entries(BALANCED_TRAILING_PAIRS).map(([close, open]) => [
      close,
      countChar(match, close) - countChar(match, open),
    ]),
  );
  let end = match.length;
  while (end > 0) {
    const last = match.charAt(end - 1);
    const unmatched = surplus.get(last) ?? 0;
    if (unmatched > 0) surplus.set(last, unmatched - 1);
    else if (!SIMPLE_TRAILING_PUNCT.includes(last)) break;
    end -= 1;
  }
  return { cleanUrl: match.slice(0, end), trailing: match.slice(end) };
}

function countChar(text: string, character: string): number {
  return text.split(character).length - 1;
}
