/*
 * Checks migrations, transactions and the flush setting against a real SQLite file. Each test
 * opens its own file in a new folder, so tables and stored versions don't carry over, and each
 * also looks at what a thrown error leaves behind.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { Database } from './database';

let folder: string;
let database: Database;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'qel-database-'));
  database = new Database(join(folder, 'test.db'));
});
afterEach(() => {
  // Closed before the folder goes: Windows doesn't delete a file that is still open.
  database.close();
  rmSync(folder, { recursive: true, force: true });
});

const first = 'CREATE TABLE notes (text TEXT)';
const second = `ALTER TABLE notes ADD COLUMN author TEXT DEFAULT 'nobody'`;

it('brings older data up to date, step by step, and leaves newer data alone', () => {
  database.migrate('notes', [first]);
  database.run('INSERT INTO notes VALUES (?)', 'old');
  database.migrate('notes', [first, second]);
  // Version 2 is stored by now, so no step is left to run; a repeated ALTER TABLE would fail on
  // the duplicate column.
  database.migrate('notes', [first, second]);
  expect(database.all('SELECT * FROM notes')).toEqual([{ text: 'old', author: 'nobody' }]);
  expect(() => database.migrate('notes', [first])).toThrow('newer version');

  // The first step succeeds, and is rolled back with the second.
  expect(() => database.migrate('broken', ['CREATE TABLE half (a)', 'nonsense'])).toThrow();
  expect(database.get(`SELECT 1 FROM sqlite_schema WHERE name = 'half'`)).toBeUndefined();
});

it('tells of changes only when they are stored', () => {
  database.migrate('notes', [first]);
  const told: string[] = [];
  const note = (text: string) => {
    database.run('INSERT INTO notes VALUES (?)', text);
    database.afterCommit(() => told.push(text));
  };
  // The rollback also empties the queue, or "lost" would be told after the next commit.
  const failing = () =>
    database.transaction(() => {
      note('lost');
      throw new Error('no');
    });
  expect(failing).toThrow('no');
  database.transaction(() => {
    database.transaction(() => note('kept'));
    expect(told).toEqual([]);
  });
  expect(told).toEqual(['kept']);
  expect(database.all('SELECT * FROM notes')).toEqual([{ text: 'kept' }]);
});

it('waits for the disk again after work that nobody waits for', () => {
  const synchronous = () => database.get<{ synchronous: number }>('PRAGMA synchronous')?.synchronous;
  const failing = () => {
    throw new Error('no');
  };
  // SQLite reports NORMAL as 1 and FULL as 2.
  expect(database.transactionUnflushed(synchronous)).toBe(1);
  expect(() => database.transactionUnflushed(failing)).toThrow('no');
  expect(synchronous()).toBe(2);
});
