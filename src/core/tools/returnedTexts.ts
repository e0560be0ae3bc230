/** A field to which texts come back that could not be sent. */
export interface ReturnedTexts {
  /** What the field then shows: the returned texts in the order in which they came, and after them what was typed. */
  putBack(text: string, shown: string): string;
}

export function createReturnedTexts(): ReturnedTexts {
  /** As they stood at the start of the field. */
  let returned = '';
  return {
    putBack: (text, shown) => {
      const [earlier, typed] = splitAfter(returned, shown);
      returned = joinLines(earlier, text);
      return joinLines(returned, typed);
    },
  };
}

/** Splits behind the line where the known start ends: somebody may have written on in that line. */
function splitAfter(start: string, text: string): [before: string, after: string] {
  if (!start || !text.startsWith(start)) return ['', text];
  const end = text.indexOf('\n', start.length);
  return end < 0 ? [text, ''] : [text.slice(0, end), text.slice(end + 1)];
}

function joinLines(...texts: string[]): string {
  return texts.filter((text) => text.trim()).join('\n');
}
