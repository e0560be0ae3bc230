/*
 * Builds the page in this folder with Vite and resolves to the folder with the result. The
 * project's own Vite configuration is not read, so whatever the page needs from it must be
 * repeated here.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'vite';
import { buildConstants } from '../../../scripts/buildConstants.mjs';

/** Returns a temporary folder, which the caller removes. */
export async function buildMediaPage(): Promise<string> {
  // Each call gets a folder of its own, so builds at the same time don't mix.
  const outDir = mkdtempSync(join(tmpdir(), 'qel-media-'));
  await build({
    root: fileURLToPath(new URL('.', import.meta.url)),
    publicDir: fileURLToPath(new URL('../../../public', import.meta.url)),
    configFile: false,
    logLevel: 'error',
    define: buildConstants(),
    build: { outDir, emptyOutDir: true, target: 'es2022' },
  });
  return outDir;
}
