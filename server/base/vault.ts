import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const KEY_FILE = 'server.key';
const KEY_BYTES = 32;
const IV_BYTES = 12;
const TAG_BYTES = 16;

/**
 * Encrypts what the server itself has to read again: keys of outside services, and what bots know.
 * Its key is a file of its own, so the database alone gives none of it away.
 */
export class Vault {
  readonly #key: Buffer;

  constructor(dataFolder: string) {
    const path = join(dataFolder, KEY_FILE);
    if (!existsSync(path)) {
      // A kill between creating and writing must not leave an empty key behind.
      writeFileSync(`${path}.new`, randomBytes(KEY_BYTES), { mode: 0o600, flush: true });
      renameSync(`${path}.new`, path);
    }
    this.#key = readFileSync(path);
    if (this.#key.length !== KEY_BYTES) throw new Error(`${KEY_FILE} in the data folder is damaged.`);
  }

  seal(text: string): string {
    const iv = randomBytes(IV_BYTES);
    const cipher = createCipheriv('aes-256-gcm', this.#key, iv);
    return Buffer.concat([iv, cipher.update(text), cipher.final(), cipher.getAuthTag()]).toString('base64');
  }

  /** Undefined for what another key sealed, as after a backup that left the key's file out. */
  open(sealed: string): string | undefined {
    const bytes = Buffer.from(sealed, 'base64');
    try {
      const decipher = createDecipheriv('aes-256-gcm', this.#key, bytes.subarray(0, IV_BYTES));
      decipher.setAuthTag(bytes.subarray(-TAG_BYTES));
      return Buffer.concat([decipher.update(bytes.subarray(IV_BYTES, -TAG_BYTES)), decipher.final()]).toString();
    } catch {
      return undefined;
    }
  }
}
