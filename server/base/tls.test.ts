/*
 * Replaces the certificate and key files of a running TLS server one after the other and looks at
 * what new connections are shown. In between the two files don't match, which has to leave the
 * first pair in use and be reported.
 */
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { connect, createServer } from 'node:tls';
import { expect, it, onTestFinished, vi } from 'vitest';
import { createCertificates } from '../../scripts/x509.mjs';
import { followRenewals, readTlsFiles } from './tls';

it('takes over a renewed certificate while it runs, once its key is there too', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'qel-tls-'));
  const [certFile, keyFile] = [join(folder, 'server.crt'), join(folder, 'server.key')];
  const [first, second] = await Promise.all([createCertificates(['first.home']), createCertificates(['second.home'])]);
  writeFileSync(certFile, first.certificate);
  writeFileSync(keyFile, first.key);
  // Faked before `followRenewals` starts its interval, and nothing but intervals, so that real
  // connections go on as usual.
  vi.useFakeTimers({ toFake: ['setInterval'] });
  const complaints = vi.spyOn(console, 'error').mockImplementation(() => {});
  const server = createServer(readTlsFiles(certFile, keyFile) ?? {}).listen(0, '127.0.0.1');
  await once(server, 'listening');
  onTestFinished(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
    server.close();
    rmSync(folder, { recursive: true });
  });

  // Connects anew each time, because a changed context applies to new connections. The test's own
  // certificate has no known authority, so it must not be rejected.
  async function shownName(): Promise<string | undefined> {
    const { port } = server.address() as AddressInfo;
    const socket = connect({ port, host: '127.0.0.1', rejectUnauthorized: false });
    await once(socket, 'secureConnect');
    const { subjectaltname } = socket.getPeerCertificate();
    socket.destroy();
    return subjectaltname;
  }

  followRenewals(server, certFile, keyFile);
  writeFileSync(certFile, second.certificate);
  // Exactly one renewal check. It reads the files synchronously, so its outcome is there when this
  // returns.
  vi.advanceTimersByTime(60 * 60 * 1000);
  expect(await shownName()).toContain('first.home');
  expect(complaints).toHaveBeenCalledWith(expect.stringContaining('is not the key of the certificate'));

  writeFileSync(keyFile, second.key);
  vi.advanceTimersByTime(60 * 60 * 1000);
  expect(await shownName()).toContain('second.home');
});
