import { readFileSync } from 'node:fs';

/** The values of `src/globals.d.ts`, for every build of the client: the product's, a test's or a measurement's. */
export function buildConstants(defaultServer = '') {
  const release = JSON.parse(readFileSync(new URL('../public/version.json', import.meta.url), 'utf8'));
  return {
    __QEL_VERSION__: JSON.stringify(release.webVersion),
    __QEL_VERSION_CODE__: JSON.stringify(release.webVersionCode),
    __QEL_DEFAULT_SERVER__: JSON.stringify(defaultServer),
  };
}
