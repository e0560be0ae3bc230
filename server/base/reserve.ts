import { randomBytes } from 'node:crypto';
import { closeSync, openSync, rmSync, statSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import type { FastifyInstance } from 'fastify';
import type { Database } from './database';
import { runGuarded } from './guarded';
import { isDiskFull } from './refusal';

/** The database's journal, which has to move before anything new can be written, and a little more. */
const RESERVE_BYTES = 8 * 1024 * 1024;

/** Routes with `onFullDisk` and all that delete something work on a full disk too: only they can make room again. */
export function keepReserve(http: FastifyInstance, database: Database, dataFolder: string): void {
  const path = join(dataFolder, 'qel.reserve');
  if (statSync(path, { throwIfNoEntry: false })?.size !== RESERVE_BYTES) fill(path);

  http.addHook('onRoute', (route) => {
    if (route.method !== 'DELETE' && !route.config?.onFullDisk) return;
    const { handler } = route;
    route.handler = async function (request, reply) {
      try {
        return await handler.call(this, request, reply);
      } catch (error) {
        if (!isDiskFull(error)) throw error;
      }
      rmSync(path, { force: true });
      try {
        runGuarded('emptying the journal', () => database.emptyJournal());
        return await handler.call(this, request, reply);
      } finally {
        fill(path);
      }
    };
  });
}

/** As far as there is room. Random bytes, because some disks take none for others. */
function fill(path: string): void {
  runGuarded('reserve', () => {
    const file = openSync(path, 'w', 0o600);
    try {
      const bytes = randomBytes(RESERVE_BYTES);
      for (let written = 0; written < bytes.length; ) written += writeSync(file, bytes, written);
    } catch (error) {
      if (!isDiskFull(error)) throw error;
    } finally {
      closeSync(file);
    }
  });
}
