import { createPrivateKey, X509Certificate } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { createSecureContext, type SecureContextOptions, type Server } from 'node:tls';
import type { ServerSettings } from './context';

const RENEWAL_CHECK_MS = 60 * 60 * 1000;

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

/**
 * Certificates of public authorities last some weeks, and new ones take the place of the same files: a server that runs
 * for months must not go on with the first.
 */
export function followRenewals(server: Server, certFile?: string, keyFile?: string): void {
  const renew = () => {
    try {
      const files = readTlsFiles(certFile, keyFile);
      if (files) server.setSecureContext(files);
    } catch (error) {
      console.error((error as Error).message);
    }
  };
  setInterval(renew, RENEWAL_CHECK_MS).unref();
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
