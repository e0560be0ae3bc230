import type { Server } from './context';

export function serviceSettings({ database }: Server): void {
  database.migrate('serviceSettings', [
    'CREATE TABLE serviceSettings (service TEXT PRIMARY KEY, sealed TEXT NOT NULL)',
  ]);
}

/** What developers set up for one outside service. It holds keys, so the whole record is stored encrypted. */
export class ServiceSettings<Values extends object> {
  constructor(
    private readonly service: string,
    private readonly startingValues: Values,
  ) {}

  read(server: Server): Values {
    return { ...this.startingValues, ...this.#stored(server) };
  }

  /** A field that is left out or undefined keeps its value. */
  update(server: Server, changes: Partial<Values>): Values {
    const given = Object.entries(changes).filter(([, value]) => value !== undefined);
    const sealed = server.vault.seal(JSON.stringify({ ...this.#stored(server), ...Object.fromEntries(given) }));
    server.database.run('INSERT OR REPLACE INTO serviceSettings VALUES (?, ?)', this.service, sealed);
    return this.read(server);
  }

  #stored({ database, vault }: Server): Partial<Values> {
    const row = database.get<{ sealed: string }>('SELECT sealed FROM serviceSettings WHERE service = ?', this.service);
    return JSON.parse((row && vault.open(row.sealed)) ?? '{}');
  }
}

/** This very machine: what is sent there crosses no network. */
export const isLoopback = (hostname: string) => /^(localhost|127(\.\d+){3}|\[::1\])$/.test(hostname);

/** Enough to recognise a key by. A short one would be given away by its ends. */
export function maskSecret(secret: string): string {
  if (!secret) return '';
  return secret.length < 12 ? '…' : `${secret.slice(0, 4)}…${secret.slice(-4)}`;
}
