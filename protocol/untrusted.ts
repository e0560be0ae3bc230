/** Readers for fields that came from outside: whatever arrives, the result has its type. */

export type UntrustedRecord = Readonly<Record<string, unknown>>;

/** An object as it is, from its JSON text, or from that text wrapped in JSON once more. */
export function readRecord(input: unknown): UntrustedRecord | null {
  let value = input;
  for (let layer = 0; layer < 2 && typeof value === 'string'; layer += 1) {
    try {
      value = JSON.parse(value);
    } catch {
      return null;
    }
  }
  return typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as UntrustedRecord) : null;
}

export function readList(input: unknown): readonly unknown[] {
  return Array.isArray(input) ? input : [];
}

export function readText(input: unknown): string {
  return typeof input === 'string' ? input : '';
}

/**
 * For whatever has to read as it is: names, file names, addresses. These marks move the letters around them, so that
 * a program could pose as a document: "отчёт\u202Efdp.exe" looks like "отчётexe.pdf". Hebrew and Arabic letters need
 * none of them to stand right.
 */
export function dropDirectionMarks(text: string): string {
  return text.replace(/\p{Bidi_Control}/gu, '');
}

/** A blank, or a letter that looks like one, with all that is invisible behind it. */
const BLANKS = /[\s\p{Cc}\u115f\u2800\u3164\uffa0][\s\p{Cc}\p{Default_Ignorable_Code_Point}\u2800]*/gu;

/** Sixty of them between "Счёт.pdf" and ".exe" would push the real ending off the screen. */
export function joinBlanks(text: string): string {
  return text.replace(BLANKS, ' ');
}

/** Of a sealed name too. One of a hundred thousand letters stops the page wherever it is laid out. */
const MAX_NAME_LENGTH = 4096;

/** The name of a person, a room, a file and the like. */
export function readName(input: unknown): string {
  return joinBlanks(dropDirectionMarks(readText(input).slice(0, MAX_NAME_LENGTH)));
}

/** Browsers save "Счёт.exe . ." as "Счёт.exe", so that is what it is called everywhere. */
export function readFileName(input: unknown): string {
  return readName(input).replace(/(?<=[^. ])[. ]+$/, '');
}

export function readTexts(input: unknown): string[] {
  return readList(input).filter((entry) => typeof entry === 'string');
}

/** A size, time or duration: neither negative nor beyond what numbers hold exactly. */
export function readNumber(input: unknown): number | undefined {
  return typeof input === 'number' && input >= 0 && input <= Number.MAX_SAFE_INTEGER ? input : undefined;
}

/** A moment that `Date` can hold. */
export function readTime(input: unknown): number | undefined {
  const time = readNumber(input);
  return time === undefined || Number.isNaN(new Date(time).getTime()) ? undefined : time;
}

export function readCount(input: unknown): number | undefined {
  const number = readNumber(input);
  return number === undefined ? undefined : Math.floor(number);
}

/** Only the fields that the input has and that their reader accepts, so that the result can be laid over a known record. */
export function readFields<Fields>(
  input: unknown,
  readers: { [Name in keyof Fields]?: (input: unknown) => Fields[Name] | undefined },
): Partial<Fields> {
  const record = readRecord(input) ?? {};
  const fields: Partial<Fields> = {};
  for (const name in readers) {
    const value = record[name] === undefined ? undefined : readers[name]?.(record[name]);
    if (value !== undefined) fields[name] = value;
  }
  return fields;
}
