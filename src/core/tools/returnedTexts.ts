/** A field to which texts come back that could not be sent. */
export interface ReturnedTexts {
  /**
   * What the field then shows: the returned texts in the order in which they were written, or came if that isn't known,
   * and after them what was typed.
   */
  putBack(text: string, shown: string, writtenAt?: number): string;
}

interface Returned {
  text: string;
  writtenAt: number;
}

export function createReturnedTexts(): ReturnedTexts {
  /** As they stood at the start of the field. */
  let returned: Returned[] = [];
  return {
    putBack: (text, shown, writtenAt = Number.POSITIVE_INFINITY) => {
      const before = returned.filter((one) => one.writtenAt <= writtenAt);
      const after = returned.slice(before.length);
      const [earlier, later] = splitAfter(joinTexts(before), shown);
      returned = [
        { text: earlier, writtenAt: before.at(-1)?.writtenAt ?? writtenAt },
        { text, writtenAt },
        ...(later.startsWith(joinTexts(after)) ? after : []),
      ];
      return joinLines(earlier, text, later);
    },
  };
}

/** Splits behind the line where the known start ends: somebody may have written on in that line. */
function splitAfter(start: string, text: string): [before: string, after: string] {
  if (!start || !text.startsWith(start)) return ['', text];
  const end = text.indexOf('\n', start.length);
  return end < 0 ? [text, ''] : [text.slice(0, end), text.slice(end + 1)];
}

const joinTexts = (returned: Returned[]) => joinLines(...returned.map(({ text }) => text));

function joinLines(...texts: string[]): string {
  return texts.filter((text) => text.trim()).join('\n');
}
