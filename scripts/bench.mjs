/*
 * Runs the `.bench.ts` files one after another on an up-to-date build, or only those whose names
 * contain one of the given words.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { buildClient, installPackages, requireBrowser, root, run } from './setup.mjs';

installPackages();
requireBrowser();
buildClient();
const wanted = process.argv.slice(2);
const measurements = readdirSync(join(root, 'bench')).filter((file) => file.endsWith('.bench.ts'));
for (const file of measurements) {
  if (wanted.length > 0 && !wanted.some((word) => file.includes(word))) continue;
  run(process.execPath, ['--import', 'tsx', join(root, 'bench', file)]);
}
