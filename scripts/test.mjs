/*
 * Type check and linter run beside the client build; vitest starts after them, with the arguments
 * given.
 */
import { buildClient, installPackages, requireBrowser, runTool, startTool } from './setup.mjs';

installPackages();
requireBrowser();
const checks = [startTool('tsc', ['--noEmit']), startTool('biome', ['check', '--error-on-warnings'])];
buildClient();
for (const succeeds of checks) await succeeds;
runTool('vitest', ['run', ...process.argv.slice(2)]);
