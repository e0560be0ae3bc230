import { buildClient, installPackages, requireBrowser, runTool } from './setup.mjs';

installPackages();
requireBrowser();
runTool('tsc', ['--noEmit']);
runTool('biome', ['check', '--error-on-warnings']);
buildClient();
runTool('vitest', ['run', ...process.argv.slice(2)]);
