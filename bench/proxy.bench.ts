/*
 * Measures a media proxy that relays a 500 MiB film: how much memory the server gains while the
 * listener pauses and during a whole download, how soon the outside request ends once the listener
 * leaves, and its speed against a bare pipe. Started without an address, the module hosts the film
 * and measures; it then forks itself with the film's address, and that child runs the two relays.
 * The child's first message carries their addresses, and each later one answers a question about
 * its memory. Questions therefore have to go one at a time.
 */
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { createServer, get, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { sampleFilm, startMediaHost } from '../server/media/testing/mediaHost';
import { register } from '../server/testing/testPerson';
import { startTestServer } from '../server/testing/testServer';
import { compareSpeed } from './compareSpeed';
import { report } from './page';

const MIB = 2 ** 20;
const FILM_MIB = 500;

interface Relays {
  url: string;
  barePort: number;
}

// Both relays run in a second process, so that its memory and its thread are theirs alone.
const [, , sourceUrl] = process.argv;
await (sourceUrl ? runRelays(sourceUrl) : measure());

async function runRelays(source: string): Promise<void> {
  const server = await startTestServer({ mediaHosts: ['localhost'] });
  const bare = createServer((_request, response) => {
    get(source, (film) => film.pipe(response.writeHead(200, film.headers)));
  });
  await once(bare.listen(0, '127.0.0.1'), 'listening');
  // Whatever the message says, the answer is the resident memory in bytes; the parent turns it
  // into MiB.
  process.on('message', () => process.send?.(process.memoryUsage.rss()));
  // The child lives as long as its parent's channel. The exit comes even if closing fails, and it
  // is needed because the bare relay is still listening.
  process.once('disconnect', () => server.close().finally(() => process.exit()));
  // Sent after both relays listen and the memory handler is in place, so the parent can use the
  // addresses and ask at once.
  process.send?.({ url: server.url, barePort: (bare.address() as AddressInfo).port } satisfies Relays);
}

async function measure(): Promise<void> {
  const piece = sampleFilm(MIB);
  let sending = Promise.resolve();
  const source = await startMediaHost({
    '/film': (_request, response) => {
      response.writeHead(200, { 'content-length': FILM_MIB * MIB });
      // One piece of 1 MiB repeated 500 times keeps the source itself small. A listener who leaves
      // makes the pipeline reject; the catch turns that into an ordinary end, which the
      // measurement below waits for.
      sending = pipeline(Readable.from(Array(FILM_MIB).fill(piece)), response).catch(() => {});
    },
  });
  const film = `${source.url}/film`;
  const relays = fork(fileURLToPath(import.meta.url), [film]);
  const [{ url, barePort }] = (await once(relays, 'message')) as [Relays];
  const anna = await register({ url }, 'anna');
  const { mt } = await anna.post('/api/media/sign', { resource: '/api/media/proxy' });
  const proxied = `${url}/api/media/proxy?${new URLSearchParams({ url: film, mt })}`;

  async function memory(): Promise<number> {
    relays.send('memory');
    // Takes the next message, whichever question it answers, so two calls at once would both get
    // the first reply.
    return (await once(relays, 'message'))[0] / MIB;
  }

  // Memory first, before other rounds have raised it. The source could send everything while the listener reads nothing.
  const before = await memory();
  // Nobody reads the body here, so the data piles up wherever the relay lets it. One that took in
  // everything could grow by some 500 MiB, far above the limit of 32.
  const paused = await open(proxied);
  await sleep(3000);
  report('growth of the server while the listener pauses, in MiB', (await memory()) - before, { atMost: 32 });

  const leftAt = performance.now();
  paused.destroy();
  // A request that never ends gives about 5000 ms, which misses the limit of 500 instead of
  // hanging the run.
  await Promise.race([sending, sleep(5000, undefined, { ref: false })]);
  report('end of the outside request after the listener has left, in ms', performance.now() - leftAt, { atMost: 500 });

  let most = before;
  let isRunning = true;
  const watching = download(proxied).finally(() => {
    isRunning = false;
  });
  // Samples the memory while the download runs beside it, since the peak may be gone by the end.
  while (isRunning) {
    most = Math.max(most, await memory());
    await sleep(20);
  }
  await watching;
  report('growth of the server during the whole film, in MiB', most - before, { atMost: 128 });

  const speed = await compareSpeed({
    own: () => download(proxied),
    bare: () => download(`http://127.0.0.1:${barePort}`),
  });
  report(`${FILM_MIB} MiB through the proxy, against a bare pipe`, speed, { atLeast: 0.8 });

  anna.leave();
  relays.disconnect();
  source.close();
}

async function open(url: string): Promise<IncomingMessage> {
  return (await once(get(url), 'response'))[0];
}

async function download(url: string): Promise<void> {
  let size = 0;
  const response = await open(url);
  response.on('data', (piece: Buffer) => {
    size += piece.length;
  });
  await once(response, 'end');
  // A film cut short would otherwise pass for a fast one. All of it is 500 × 1,048,576 =
  // 524,288,000 bytes.
  if (size !== FILM_MIB * MIB) throw new Error(`${size} bytes arrived instead of the film`);
}
