import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

/** What another process takes, in bytes. */
export async function processMemory(pid: number): Promise<number> {
  const { stdout } = await promisify(execFile)('ps', ['-o', 'rss=', '-p', `${pid}`]);
  return 1024 * Number(stdout);
}
