import { createHash } from 'node:crypto';
import { createReadStream, type Stats } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';

const SIGNATURE_BYTES = 64;

interface UpdateFile {
  size: number;
  sha256: string;
  signature?: string;
}

/** The folder of updates. Its owner may add or replace a file at any time. */
export class UpdateFiles {
  readonly #folder: string;
  /** Every client asks every quarter of an hour, so each version of a file is hashed only once. */
  readonly #digests = new Map<string, { version: string; sha256: Promise<string> }>();

  constructor(folder: string) {
    this.#folder = folder;
  }

  async find(name: string): Promise<Stats | null> {
    const found = await stat(join(this.#folder, name)).catch(() => null);
    return found?.isFile() ? found : null;
  }

  /** Null for a file that is missing or can't be read: the rest of the record is still of use. */
  async describe(name: string): Promise<UpdateFile | null> {
    const file = await this.find(name);
    if (!file) return null;
    const path = join(this.#folder, name);
    try {
      return { size: file.size, sha256: await this.#digest(path, file), signature: await readSignature(path) };
    } catch (error) {
      this.#digests.delete(path);
      console.error(`Update file ${name}:`, error);
      return null;
    }
  }

  #digest(path: string, { size, mtimeMs, ctimeMs }: Stats): Promise<string> {
    const version = `${size} ${mtimeMs} ${ctimeMs}`;
    const known = this.#digests.get(path);
    if (known?.version === version) return known.sha256;
    const sha256 = hashFile(path);
    this.#digests.set(path, { version, sha256 });
    return sha256;
  }
}

async function hashFile(path: string): Promise<string> {
  const hash = createHash('sha256');
  for await (const chunk of createReadStream(path, { highWaterMark: 512 * 1024 })) hash.update(chunk);
  return hash.digest('hex');
}

/** As base64. Signing tools write either that, perhaps in several lines, or the bare bytes. */
async function readSignature(path: string): Promise<string | undefined> {
  const content = await readFile(`${path}.sig`).catch(() => null);
  if (content?.length === SIGNATURE_BYTES) return content.toString('base64');
  return content?.toString().replace(/\s/g, '') || undefined;
}
