import { isRecord, isTooDeep } from './json';
import { badRequest } from './refusal';

const ID_LENGTH = 100;
const SEALED_LENGTH = 4 * 1024;
/** Some ten thousand secrets of one room. */
const HISTORY_LENGTH = 1024 * 1024;
const LIST_LENGTH = 10_000;

/** What a client sent, read field by field. Absent, null and "" mean the same. */
export class Fields {
  readonly #values: Record<string, unknown>;

  constructor(source: unknown) {
    this.#values = typeof source === 'object' && source !== null ? (source as Record<string, unknown>) : {};
  }

  has(name: string): boolean {
    return this.value(name) !== null;
  }

  value(name: string): unknown {
    return Object.hasOwn(this.#values, name) ? (this.#values[name] ?? null) : null;
  }

  text(name: string, longest: number, tooLong = 'Слишком длинный текст'): string {
    const value = this.value(name) ?? '';
    if (typeof value !== 'string') throw badRequest();
    if (value.length > longest) throw badRequest(tooLong);
    // The database would end the text there.
    return value.replaceAll('\0', '');
  }

  neededText(name: string, longest: number): string {
    return this.text(name, longest) || fail();
  }

  id(name: string): string {
    return this.neededText(name, ID_LENGTH);
  }

  /** Keys, verifiers and short sealed texts, which the server only keeps. Most of them are sent on to others. */
  sealed(name: string): string {
    return this.text(name, SEALED_LENGTH);
  }

  neededSealed(name: string): string {
    return this.neededText(name, SEALED_LENGTH);
  }

  /** The earlier secrets of a room. May be large, since only its owner ever gets it back. */
  keyHistory(name: string): string {
    return this.text(name, HISTORY_LENGTH);
  }

  /** A JSON object of any shape, to be kept or handed on as it is. `longest` is its length as text. */
  record(name: string, longest: number): Record<string, unknown> {
    const value = this.value(name);
    return isRecord(value) && !isTooDeep(value) && JSON.stringify(value).length <= longest ? value : fail();
  }

  flag(name: string): boolean {
    const value = this.value(name) ?? false;
    return typeof value === 'boolean' ? value : fail();
  }

  /** How a pressed switch is meant to stand. Older pages don't say it: with them it changes over. */
  isOn(wasOn: boolean): boolean {
    return this.has('isOn') ? this.flag('isOn') : !wasOn;
  }

  number(name: string): number {
    const value = this.value(name) ?? 0;
    return typeof value === 'number' && Number.isFinite(value) && value >= 0 ? value : fail();
  }

  wholeNumber(name: string): number {
    const value = this.number(name);
    return Number.isSafeInteger(value) ? value : fail();
  }

  list(name: string): Fields[] {
    const value = this.value(name) ?? [];
    return Array.isArray(value) && value.length <= LIST_LENGTH ? value.map((entry) => new Fields(entry)) : fail();
  }
}

function fail(): never {
  throw badRequest();
}
