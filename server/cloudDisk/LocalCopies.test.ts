/*
 * Checks against a real file in a temporary folder that a removal asked for during two readings
 * waits for the second to end.
 */
import { EventEmitter } from 'node:events';
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import type { ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import type { Server } from '../base/context';
import { uploadFolder } from '../files/files';
import { localPath } from './cloudFiles';
import { LocalCopies } from './LocalCopies';

it('keeps the copy of a moved file until its last reader has finished', () => {
  const server = { settings: { dataFolder: mkdtempSync(join(tmpdir(), 'qel-')) } } as Server;
  onTestFinished(() => rmSync(server.settings.dataFolder, { recursive: true }));
  mkdirSync(uploadFolder(server.settings));
  const path = localPath(server, 'file');
  writeFileSync(path, 'sealed');
  const copies = new LocalCopies(server);
  const readers = [new EventEmitter(), new EventEmitter()];
  for (const reader of readers) copies.keepFor(reader as ServerResponse, 'file');

  copies.remove('file');
  // The first 'close' tries the pending removal, still finds one reader and puts it off again;
  // only the second deletes the file. Bare emitters do as responses here, since `keepFor` needs
  // just `closed` and `once`.
  for (const reader of readers) {
    expect(existsSync(path)).toBe(true);
    reader.emit('close');
  }
  expect(existsSync(path)).toBe(false);
});
