import { readdirSync, rmSync } from 'node:fs';
import type { ServerResponse } from 'node:http';
import type { Server } from '../base/context';
import { runGuarded } from '../base/guarded';
import { OpenCounts } from '../base/openCounts';
import { uploadFolder } from '../files/files';
import { findMovedFile, localPath } from './cloudFiles';

/** Removes the local copies of moved files, but not under a reader who may still have to open one. */
export class LocalCopies {
  readonly #readers = new OpenCounts();
  readonly #pendingRemovals = new Set<string>();

  constructor(private readonly server: Server) {}

  keepFor(response: ServerResponse, name: string): void {
    if (response.closed) return;
    const close = this.#readers.open(name);
    response.once('close', () => {
      close();
      if (this.#pendingRemovals.delete(name)) this.remove(name);
    });
  }

  remove(name: string): void {
    if (this.#readers.of(name) > 0) this.#pendingRemovals.add(name);
    else runGuarded('cloud disk', () => rmSync(localPath(this.server, name), { force: true }));
  }

  /** The server may have ended between the record of a move and the removal. */
  removeLeftovers(): void {
    for (const name of readdirSync(uploadFolder(this.server.settings))) {
      if (findMovedFile(this.server, name)) this.remove(name);
    }
  }
}
