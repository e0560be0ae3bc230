/*
 * Runs the pictures program in `e2e` once packages, browser and build are ready.
 */
import { join } from 'node:path';
import { buildClient, installPackages, requireBrowser, root, run } from './setup.mjs';

installPackages();
requireBrowser();
buildClient();
run(process.execPath, ['--import', 'tsx', join(root, 'e2e', 'pictures', 'main.ts')]);
