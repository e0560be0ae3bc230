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

/** An estimate before parsing. It also counts signs inside of texts, but no text may hold that many. */
export function hasTooManyValues(json: string, most = MAX_VALUES): boolean {
  const valueStart = /[[{,]/g;
  let count = 0;
  while (count <= most && valueStart.test(json)) count += 1;
  return count > most;
}
