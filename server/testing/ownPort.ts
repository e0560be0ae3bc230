import { createSocket } from 'node:dgram';
import { createServer } from 'node:net';

/** Systems give the higher ones to whoever asks for any port. */
const [FIRST, COUNT] = [12_000, 20_000];

/** Test files run side by side, each in a process of its own, so each begins somewhere else. */
let next = (50 * process.pid) % COUNT;

/** For a server that is stopped and started again: nobody else gets its port meanwhile. */
export async function findOwnPort(): Promise<number> {
  const port = FIRST + next;
  next = (next + 1) % COUNT;
  return (await claim(port)) && (await isFree(port)) ? port : findOwnPort();
}

/** By its namesake for datagrams, which stays taken until this process ends, also while no server runs. */
function claim(port: number): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const mark = createSocket('udp4').unref();
    mark.once('error', (error) => resolveIfTaken(error, resolve, reject));
    mark.bind({ port, address: '127.0.0.1', exclusive: true }, () => resolve(true));
  });
}

function isFree(port: number): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const probe = createServer();
    probe.once('error', (error) => resolveIfTaken(error, resolve, reject));
    probe.listen(port, () => probe.close(() => resolve(true)));
  });
}

function resolveIfTaken(
  error: NodeJS.ErrnoException,
  resolve: (isOwn: boolean) => void,
  reject: (error: Error) => void,
): void {
  if (error.code === 'EADDRINUSE') resolve(false);
  else reject(error);
}
