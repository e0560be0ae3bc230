/** Lines without a word: rules, the line under a table's head, the borders of code. */
const SIGNS_ONLY = /^[\s|:*_=~-]*$|^\s*```/;
const HEADING_OR_ITEM = /^\s*(?:#{1,6}|[-*+•])\s+/;
const LIST_NUMBER = /^\s*\d{1,2}[.)]\s+/;
const TABLE_ROW = /^\s*\||\s\|\s/;

/** Models answer with markup in spite of their instructions. Voices would read its signs aloud. */
export function withoutMarkup(answer: string): string {
  const lines = answer
    .split('\n')
    .filter((line) => !SIGNS_ONLY.test(line))
    .map(withoutInlineMarkup);
  // A single one may be the answer itself: "5. Точно пять."
  const hasList = lines.filter((line) => LIST_NUMBER.test(line)).length > 1;
  return lines.map((line) => plainLine(line, hasList)).join('\n');
}

function plainLine(line: string, hasList: boolean): string {
  let plain = line.replace(/^\s*>+\s?/, '').replace(HEADING_OR_ITEM, '');
  if (hasList) plain = plain.replace(LIST_NUMBER, '');
  if (TABLE_ROW.test(plain)) {
    const cells = plain.split('|').map((cell) => cell.trim());
    plain = cells.filter(Boolean).join(', ');
  }
  // Without a stop, the voice would run on into the next line.
  return plain === line || /[\p{P}\s]$/u.test(plain) ? plain : `${plain}.`;
}

function withoutInlineMarkup(line: string): string {
  return (
    line
      .replace(/!?\[([^[\]]+)\]\((\S+?)\)/g, (_, label, url) => (label === url ? url : `${label} (${url})`))
      .replace(/<(https?:[^\s>]+)>/g, '$1')
      .replace(/`+|~~/g, '')
      .replace(/(\d) ?\* ?(?=\d)/g, '$1 × ')
      // Around words, not inside of them: "**да**", but "file_name".
      .replace(/(?<![\p{L}\p{N}])[*_]+(?=\S)|(?<=\S)[*_]+(?![\p{L}\p{N}])/gu, '')
      .replace(/(?<!\S)#(?=\p{L})/gu, '')
  );
}

/** Nobody reads out a whole address: the name of the site is enough, and nothing where the words before it say more. */
export function withoutAddresses(text: string): string {
  return text
    .replace(/ ?\((?:https?:\/\/|www\.)[^\s)]*\)/g, '')
    .replace(/(?:https?:\/\/(?:www\.)?|www\.)([^\s/?#:]+)(?:[/?#:]\S*?)?(?=[.,!?;:…)»"]*(?:\s|$))/g, '$1');
}
