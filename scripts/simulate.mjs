/*
 * Installs the packages, then runs the simulation under tsx with the arguments given here.
 */
import { join } from 'node:path';
import { installPackages, root, run } from './setup.mjs';

installPackages();
run(process.execPath, ['--import', 'tsx', join(root, 'e2e', 'simulation', 'main.ts'), ...process.argv.slice(2)]);
