import { createPrivateKey, X509Certificate } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { createSecureContext, type SecureContextOptions } from 'node:tls';
import type { ServerSettings } from './context';

/** Reads and tries the files of the two options, so that an error can name the one that is wrong. */
export function readTlsFiles(certFile?: string, keyFile?: string): ServerSettings['tls'] {
  if (!certFile && !keyFile) return undefined;
  if (!certFile || !keyFile) throw new Error('https needs both --tls-cert and --tls-key.');
  const cert = read('--tls-cert', certFile);
  const key = read('--tls-key', keyFile);
  check({ cert }, `--tls-cert: ${certFile} is not a certificate in PEM form.`);
  check({ key }, `--tls-key: ${keyFile} is not a private key in PEM form without a passphrase.`);
  if (!new X509Certificate(cert).checkPrivateKey(createPrivateKey(key))) {
    throw new Error(`--tls-key: ${keyFile} is not the key of the certificate ${certFile}.`);
  }
  return { cert, key };
}

/** The names and IPv4 addresses under which other devices accept this certificate. */
export function publicHostsOf(cert: Buffer | string): string[] {
  const entries = new X509Certificate(cert).subjectAltName?.split(', ') ?? [];
  return entries
    .flatMap((entry) => /^(?:DNS|IP Address):([\w.-]+)$/.exec(entry)?.[1] ?? [])
    .filter((host) => host !== 'localhost' && !host.startsWith('127.'));
}

function read(option: string, file: string): Buffer {
  try {
    return readFileSync(file);
  } catch (error) {
    const isMissing = (error as NodeJS.ErrnoException).code === 'ENOENT';
    throw new Error(`${option}: ${file} ${isMissing ? 'does not exist' : 'is not a readable file'}.`);
  }
}

function check(options: SecureContextOptions, complaint: string): void {
  try {
    createSecureContext(options);
  } catch {
    throw new Error(complaint);
  }
}
