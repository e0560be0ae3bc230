import { createServer } from 'node:net';

/** Systems give the higher ones to whoever asks for any port. */
const [FIRST, COUNT] = [12_000, 20_000];

/** Test files run side by side, each in a process of its own, so each begins somewhere else. */
let next = (50 * process.pid) % COUNT;

/** For a server that is stopped and started again: nobody else gets its port meanwhile. */
export async function findOwnPort(): Promise<number> {
  const port = FIRST + next;
  next = (next + 1) % COUNT;
  return (await isFree(port)) ? port : findOwnPort();
}

function isFree(port: number): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const probe = createServer();
    probe.once('error', (error: NodeJS.ErrnoException) =>
      error.code === 'EADDRINUSE' ? resolve(false) : reject(error),
    );
    probe.listen(port, () => probe.close(() => resolve(true)));
  });
}
