/** Far more than any client needs, and far less than what overflows the stack when the value is sent on. */
const MAX_DEPTH = 16;

/** Parsed, `[],[],[]` takes a hundred times its size in memory. */
const MAX_VALUES = 100_000;

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

export function isTooDeep(value: unknown, levelsLeft = MAX_DEPTH): boolean {
  if (typeof value !== 'object' || value === null) return false;
  return levelsLeft === 0 || Object.values(value).some((inner) => isTooDeep(inner, levelsLeft - 1));
}

/** Deeper values take many times longer to parse. No client sends more than a few levels. */
const MAX_PARSED_DEPTH = 2000;

/** Before parsing: what is small as text may take long, and nothing else runs meanwhile. */
export function isTooComplex(json: string, maxValues = MAX_VALUES): boolean {
  return countValues(json, maxValues) > maxValues;
}

/** Goes no further than needed to say that there are more. What is too deep has more than any limit. */
export function countValues(json: string, maxValues = MAX_VALUES): number {
  let [values, depth] = [0, 0];
  for (let index = 0; index < json.length && values <= maxValues; index += 1) {
    const sign = json[index];
    if (sign === '"') index = endOfText(json, index);
    else if (sign === ',') values += 1;
    else if (sign === '[' || sign === '{') {
      values += 1;
      depth += 1;
      if (depth > MAX_PARSED_DEPTH) return Number.POSITIVE_INFINITY;
    } else if (sign === ']' || sign === '}') depth -= 1;
  }
  return values;
}

/** The place of the closing quote: one with an even number of backslashes before it. */
function endOfText(json: string, start: number): number {
  for (let end = json.indexOf('"', start + 1); end > 0; end = json.indexOf('"', end + 1)) {
    let before = end - 1;
    while (json[before] === '\\') before -= 1;
    if ((end - before) % 2 === 1) return end;
  }
  return json.length;
}
