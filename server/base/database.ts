import Libsql from 'libsql';
import { runGuarded } from './guarded';

export type Value = string | number | boolean | Uint8Array | null | undefined;

/** The one database file. Statements are prepared once for each text. */
export class Database {
  readonly #file: Libsql.Database;
  readonly #statements = new Map<string, Libsql.Statement>();
  #afterCommit: (() => void)[] = [];

  constructor(path: string) {
    this.#file = new Libsql(path);
    this.#file.pragma('journal_mode = WAL');
    // Each commit is on the disk before anybody hears of it: what was confirmed survives a power cut.
    this.#file.pragma('synchronous = FULL');
    this.#file.pragma('foreign_keys = ON');
    // 32 MB at most. The default of 2 MB holds less than one page of long messages.
    this.#file.pragma('cache_size = -32768');
    this.#file.exec('CREATE TABLE IF NOT EXISTS versions (part TEXT PRIMARY KEY, version INTEGER NOT NULL)');
  }

  get<Row>(sql: string, ...values: Value[]): Row | undefined {
    const row = this.#prepare(sql).get(values.map(bindable)) as (Row & { _metadata?: unknown }) | undefined;
    if (row) delete row._metadata;
    return row;
  }

  all<Row>(sql: string, ...values: Value[]): Row[] {
    return this.#prepare(sql).all(values.map(bindable)) as Row[];
  }

  /** The number of rows that changed. */
  run(sql: string, ...values: Value[]): number {
    return this.#prepare(sql).run(values.map(bindable)).changes;
  }

  /** All of it or nothing. A transaction inside another one belongs to it. */
  transaction<Result>(work: () => Result): Result {
    if (this.#file.inTransaction) return work();
    this.#file.exec('BEGIN IMMEDIATE');
    let result: Result;
    try {
      result = work();
      this.#file.exec('COMMIT');
    } catch (error) {
      this.#afterCommit = [];
      if (this.#file.inTransaction) this.#file.exec('ROLLBACK');
      throw error;
    }
    const waiting = this.#afterCommit;
    this.#afterCommit = [];
    for (const task of waiting) task();
    return result;
  }

  /** For what nobody would miss: it survives the end of the process, and a power cut once the next commit is on the disk. */
  transactionUnflushed<Result>(work: () => Result): Result {
    this.#file.exec('PRAGMA synchronous = NORMAL');
    try {
      return this.transaction(work);
    } finally {
      this.#file.exec('PRAGMA synchronous = FULL');
    }
  }

  /** For what must not happen unless the changes are stored: events, deleted files. */
  afterCommit(task: () => void): void {
    if (this.#file.inTransaction) this.#afterCommit.push(task);
    else task();
  }

  /** Moves everything from the journal into the file itself, so that the journal begins anew. */
  emptyJournal(): void {
    this.#file.pragma('wal_checkpoint(FULL)');
  }

  /**
   * Brings the tables of one part up to date, completely or not at all. Steps that were released never change: add new
   * ones.
   */
  migrate(part: string, steps: (string | (() => void))[]): void {
    this.transaction(() => {
      const done = this.get<{ version: number }>('SELECT version FROM versions WHERE part = ?', part)?.version ?? 0;
      if (done > steps.length) throw new Error('The data folder was written by a newer version of this server.');
      for (const step of steps.slice(done)) {
        if (typeof step === 'string') this.#file.exec(step);
        else step();
      }
      // Without a need nothing is written: a server with a full disk can still start, and be read.
      if (done < steps.length) this.run('INSERT OR REPLACE INTO versions VALUES (?, ?)', part, steps.length);
    });
  }

  close(): void {
    // On a full disk it fails, and the next start finds everything in the journal.
    runGuarded('closing the database', () => this.#file.pragma('wal_checkpoint(TRUNCATE)'));
    this.#statements.clear();
    this.#file.close();
  }

  #prepare(sql: string): Libsql.Statement {
    let statement = this.#statements.get(sql);
    if (!statement) {
      statement = this.#file.prepare(sql);
      this.#statements.set(sql, statement);
    }
    return statement;
  }
}

/** The driver ends the whole process on a value of another type. */
function bindable(value: Value): string | number | Uint8Array | null {
  if (value === undefined || value === null) return null;
  if (typeof value === 'boolean') return value ? 1 : 0;
  if (typeof value === 'string' || typeof value === 'number' || value instanceof Uint8Array) return value;
  throw new TypeError('Not a value for the database');
}
