/** Texts by name that outlive the page: the browser's local storage, or a map in a test. May throw. */
export interface TextStorage {
  getItem(name: string): string | null;
  setItem(name: string, text: string): void;
  removeItem(name: string): void;
  names(): string[];
}

export interface Clock {
  now(): number;
  /** Runs once after the time; the returned function cancels it. */
  after(ms: number, run: () => void): () => void;
}
