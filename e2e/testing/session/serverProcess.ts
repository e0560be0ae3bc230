import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { createInterface } from 'node:readline';
import { findOwnPort } from '../../../server/testing/ownPort';

export interface ServerProcess {
  pid: number;
  url: string;
  port: number;
  /** At any moment, as a power cut would. */
  kill(): Promise<void>;
}

/** A server in a process of its own. */
export async function startServerProcess(dataFolder: string, port?: number): Promise<ServerProcess> {
  const options = ['--data', dataFolder, '--port', `${port ?? (await findOwnPort())}`];
  const server: ChildProcess = spawn(process.execPath, ['--import', 'tsx', 'server/main.ts', ...options]);
  // The first line says where to go.
  const [line] = await once(createInterface(server.stdout as NodeJS.ReadableStream), 'line');
  const url = String(line).match(/http:\/\/localhost:\d+$/)?.[0] ?? '';
  return {
    pid: Number(server.pid),
    url,
    port: Number(new URL(url).port),
    async kill() {
      if (server.exitCode !== null || server.signalCode !== null) return;
      server.kill('SIGKILL');
      await once(server, 'exit');
    },
  };
}
