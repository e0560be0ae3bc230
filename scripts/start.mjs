import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { buildClient, installPackages, root } from './setup.mjs';

const args = process.argv.slice(2);
installPackages();
if (!args.includes('--help')) buildClient();

const server = spawn(process.execPath, ['--import', 'tsx', join(root, 'server', 'main.ts'), ...args], {
  stdio: 'inherit',
});
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => server.kill(signal));
server.on('exit', (code) => process.exit(code ?? 1));
