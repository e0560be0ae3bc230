/*
 * Runs the server, restarted when its sources change, beside Vite's development server; further
 * arguments go to the former alone.
 */
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { endWithNpm, installPackages, root } from './setup.mjs';

endWithNpm();
installPackages();
const children = [
  spawn(
    process.execPath,
    ['--import', 'tsx', '--watch', join(root, 'server', 'main.ts'), '--quiet', ...process.argv.slice(2)],
    { stdio: 'inherit' },
  ),
  spawn(process.execPath, [join(root, 'node_modules', 'vite', 'bin', 'vite.js')], { cwd: root, stdio: 'inherit' }),
];

function stop() {
  for (const child of children) child.kill();
}
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, stop);
// When either ends, the other is stopped too.
for (const child of children) child.on('exit', stop);
