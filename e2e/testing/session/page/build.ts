import { fileURLToPath } from 'node:url';
import { build } from 'vite';
import { buildConstants } from '../../../../scripts/buildConstants.mjs';

/** Builds the page without a screen into a folder, for a test server to serve. */
export async function buildSessionPage(folder: string): Promise<void> {
  await build({
    root: fileURLToPath(new URL('.', import.meta.url)),
    configFile: false,
    logLevel: 'error',
    define: buildConstants(),
    build: { outDir: folder, emptyOutDir: true, target: 'es2022' },
  });
}
