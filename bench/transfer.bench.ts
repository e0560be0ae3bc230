/*
 * Sends and receives 1 GiB through the file transfer and then through bare steps, and reports the
 * speeds and the memory used. The own run has to come first, since the bare one downloads the file
 * it uploaded.
 */
import { call, verifiers } from '../server/testing/testPerson';
import { startTestServer } from '../server/testing/testServer';
import { measureInPage, report } from './page';

/** 1 GiB in pieces of 4 MiB. */
const CHUNKS = 256;

interface Times {
  up: number;
  down: number;
  url: string;
}

const server = await startTestServer();
const account = { username: 'anna', displayName: 'Анна', kdfSalt: '00', kdfVersion: 4, ...verifiers('password') };
const keys = { publicKeyJwk: '{}', encryptedPrivateKey: 'e2ee:v1:a:b' };
const { user, token } = (await call(server, '', 'POST', '/api/auth/register', { ...account, ...keys })).body;

await measureInPage(new URL('./transfer.page.ts', import.meta.url), async (page) => {
  // The server runs in this process.
  const before = process.memoryUsage.rss();
  let most = before;
  // A sample every 200 ms can miss a shorter peak. The timer stops before the bare run, whose
  // memory therefore doesn't count.
  const watch = setInterval(() => {
    most = Math.max(most, process.memoryUsage.rss());
  }, 200);
  const { result: own, peak } = await page.runWatched<Times>('own', server.url, token, user.id, CHUNKS);
  clearInterval(watch);
  const bare = await page.run<Times>('bare', server.url, token, CHUNKS, own.url);
  // Bare seconds are divided by own seconds, so more is better: 10 s against 12.5 s gives 0.8.
  report('sending 1 GiB, against bare reading, sealing and sending', bare.up / own.up, { atLeast: 0.7 });
  report('receiving 1 GiB, against bare receiving and opening', bare.down / own.down, { atLeast: 0.7 });
  report('memory of the page meanwhile, in MiB', peak, { atMost: 256 });
  report('growth of the server meanwhile, in MiB', (most - before) / 2 ** 20, { atMost: 256 });
});
await server.close();
