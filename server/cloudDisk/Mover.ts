import { setTimeout as sleep } from 'node:timers/promises';
import type { Server } from '../base/context';
import { Refusal } from '../base/refusal';
import { findLocalFile, type LocalFile, localPath } from './cloudFiles';
import type { Disk } from './Disk';
import type { LocalCopies } from './LocalCopies';
import { DiskFailure, failureText, isRefusedWith } from './provider';

const FIRST_RETRY_MS = 60_000;
const LONGEST_RETRY_MS = 24 * 60 * 60_000;
const CONFIRMATION = { firstWaitMs: 100, longestWaitMs: 10_000, patienceMs: 15 * 60_000 };

interface Job {
  /** A file's name for a move, a path on the disk for a deletion. */
  key: string;
  failures: number;
}

/**
 * Moves the queued files to the disk and deletes there what has gone here. All its work stands in the database, so a
 * restart goes on with it. One job runs at a time: a deletion never overtakes the upload of the same file.
 */
export class Mover {
  #working?: Promise<void>;
  #activeMove?: { name: string; controller: AbortController };
  #isClosed = false;

  constructor(
    private readonly server: Server,
    private readonly disk: Disk,
    private readonly localCopies: LocalCopies,
  ) {}

  get progress(): { activeOffloads: number; queueLength: number } {
    const sql = 'SELECT count(*) AS count FROM cloudQueue WHERE name IS NOT ?';
    const queueLength = this.server.database.get<{ count: number }>(sql, this.#activeMove?.name)?.count ?? 0;
    return { activeOffloads: this.#activeMove ? 1 : 0, queueLength };
  }

  /** The latest failure among the jobs that haven't succeeded since. */
  get lastError(): string | undefined {
    return this.server.database.get<{ error: string }>(
      `SELECT error, dueAt FROM cloudQueue WHERE error IS NOT NULL
         UNION ALL SELECT error, dueAt FROM cloudFiles WHERE name IS NULL AND error IS NOT NULL
         ORDER BY dueAt DESC LIMIT 1`,
    )?.error;
  }

  enqueue(files: LocalFile[]): void {
    const { database } = this.server;
    database.transaction(() => {
      for (const { name } of files) {
        database.run('INSERT INTO cloudQueue (name) VALUES (?) ON CONFLICT DO UPDATE SET dueAt = 0', name);
      }
    });
    this.wake();
  }

  cancelMoves(): void {
    const { database } = this.server;
    database.transaction(() => {
      database.run('DELETE FROM cloudQueue');
      // Whatever has arrived of them is deleted.
      database.run('UPDATE cloudFiles SET name = NULL WHERE NOT isConfirmed');
    });
    this.#activeMove?.controller.abort();
    this.wake();
  }

  /** For when the disk is known to work again. */
  retryNow(): void {
    this.server.database.run('UPDATE cloudQueue SET dueAt = 0');
    this.server.database.run('UPDATE cloudFiles SET dueAt = 0 WHERE name IS NULL');
    this.wake();
  }

  /** May be called inside a transaction: the work begins after it. */
  wake(): void {
    this.#working ??= Promise.resolve().then(() => this.#work());
  }

  async close(): Promise<void> {
    this.#isClosed = true;
    this.#activeMove?.controller.abort();
    await this.#working;
  }

  async #work(): Promise<void> {
    try {
      while (!this.#isClosed && this.disk.settings.connected) {
        const deletion = this.#next('SELECT path AS key, failures FROM cloudFiles WHERE name IS NULL AND dueAt <= ?');
        const move = this.#next('SELECT name AS key, failures FROM cloudQueue WHERE dueAt <= ? ORDER BY dueAt');
        if (deletion) await this.#runDeletion(deletion);
        else if (move) await this.#runMove(move);
        else break;
      }
    } catch (error) {
      console.error('cloud disk:', error);
    } finally {
      this.#working = undefined;
    }
  }

  #next(sql: string): Job | undefined {
    return this.server.database.get<Job>(`${sql} LIMIT 1`, this.server.now());
  }

  async #runDeletion(job: Job): Promise<void> {
    try {
      await this.disk.delete(job.key);
      this.server.database.run('DELETE FROM cloudFiles WHERE path = ?', job.key);
    } catch (error) {
      this.#postpone('UPDATE cloudFiles SET dueAt = ?, failures = ?, error = ? WHERE path = ?', job, error);
    }
  }

  async #runMove(job: Job): Promise<void> {
    const controller = new AbortController();
    this.#activeMove = { name: job.key, controller };
    try {
      await this.#move(job.key, controller.signal);
    } catch (error) {
      if (controller.signal.aborted) return;
      if (isRefusedWith(error, 413)) this.#keepHere(job.key);
      else this.#postpone('UPDATE cloudQueue SET dueAt = ?, failures = ?, error = ? WHERE name = ?', job, error);
    } finally {
      this.#activeMove = undefined;
    }
  }

  /** A file above the disk's limit would travel whole at every try, and never arrive. */
  #keepHere(name: string): void {
    const { database } = this.server;
    database.transaction(() => {
      database.run('DELETE FROM cloudQueue WHERE name = ?', name);
      database.run('UPDATE cloudFiles SET name = NULL WHERE name = ? AND NOT isConfirmed', name);
    });
  }

  #postpone(sql: string, { key, failures }: Job, error: unknown): void {
    if (this.#isClosed) return;
    if (!(error instanceof Refusal)) console.error('cloud disk:', error);
    const dueAt = this.server.now() + Math.min(FIRST_RETRY_MS * 2 ** failures, LONGEST_RETRY_MS);
    this.server.database.run(sql, dueAt, failures + 1, failureText(error), key);
  }

  async #move(name: string, signal: AbortSignal): Promise<void> {
    const { database } = this.server;
    const path = `${await this.disk.prepareFolder()}/${name}`;
    const file = findLocalFile(this.server, name);
    // Cancelled or deleted meanwhile.
    if (!file || !database.get('SELECT 1 FROM cloudQueue WHERE name = ?', name)) {
      database.run('DELETE FROM cloudQueue WHERE name = ?', name);
      return;
    }

    database.transaction(() => {
      // An earlier try may have gone to another folder.
      database.run('UPDATE cloudFiles SET name = NULL WHERE name = ?', name);
      database.run('INSERT OR REPLACE INTO cloudFiles (path, name, size) VALUES (?, ?, ?)', path, name, file.size);
    });
    await this.disk.upload(path, localPath(this.server, name), file.size, signal);
    await this.#awaitConfirmation(path, file.size, signal);

    const isMoved = database.transaction(() => {
      database.run('DELETE FROM cloudQueue WHERE name = ?', name);
      return database.run('UPDATE cloudFiles SET isConfirmed = 1 WHERE name = ?', name) > 0;
    });
    if (!isMoved) return;
    this.localCopies.remove(name);
  }

  async #awaitConfirmation(path: string, size: number, signal: AbortSignal): Promise<void> {
    const { firstWaitMs, longestWaitMs, patienceMs } = CONFIRMATION;
    const deadline = this.server.now() + patienceMs;
    for (let wait = firstWaitMs; this.server.now() < deadline; wait = Math.min(2 * wait, longestWaitMs)) {
      const storedSize = await this.disk.storedSize(path, signal);
      if (storedSize === size) return;
      if (storedSize !== undefined) throw new DiskFailure('Файл сохранился на Яндекс Диске не полностью');
      await sleep(wait, undefined, { signal });
    }
    throw new DiskFailure('Яндекс Диск не подтвердил сохранение файла');
  }
}
