import { createHash, randomBytes } from 'node:crypto';
import { startTestServer } from '../server/testing/testServer';
import { measureInPage, report } from './page';

const installer = Buffer.alloc(200 * 2 ** 20, randomBytes(2 ** 20));
const sha256 = createHash('sha256').update(installer).digest('hex');

const server = await startTestServer();
try {
  server.putUpdateFile('QEL_Setup.exe', installer);
  await measureInPage(new URL('./installer.page.ts', import.meta.url), async (page) => {
    const ratio = await page.run<number>('compare', `${server.url}/QEL_Setup.exe`, sha256);
    report('an installer of 200 MiB with its check, against a bare download and digest', ratio, { atLeast: 0.8 });
  });
} finally {
  await server.close();
}
