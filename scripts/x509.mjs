import { KeyObject } from 'node:crypto';
import { isIPv4 } from 'node:net';
// The certificate package runs only where this one is loaded first.
import 'reflect-metadata';
import {
  AuthorityKeyIdentifierExtension,
  BasicConstraintsExtension,
  ExtendedKeyUsage,
  ExtendedKeyUsageExtension,
  KeyUsageFlags,
  KeyUsagesExtension,
  SubjectAlternativeNameExtension,
  SubjectKeyIdentifierExtension,
  X509CertificateGenerator,
} from '@peculiar/x509';

const DAY_MS = 24 * 60 * 60 * 1000;
/** Apple's devices refuse a server certificate that lasts longer than 825 days. */
const LIFETIME_DAYS = 820;
const ALGORITHM = { name: 'ECDSA', namedCurve: 'P-256', hash: 'SHA-256' };

async function createIdentity(title) {
  const { publicKey, privateKey } = await crypto.subtle.generateKey(ALGORITHM, true, ['sign', 'verify']);
  const identifier = await SubjectKeyIdentifierExtension.create(publicKey);
  // A device may still trust an earlier authority, and must be able to tell the two apart.
  return { name: `CN=${title} ${identifier.keyId.slice(0, 8)}`, identifier, publicKey, privateKey };
}

async function issue(issuer, subject, extensions) {
  const certificate = await X509CertificateGenerator.create({
    issuer: issuer.name,
    signingKey: issuer.privateKey,
    signingAlgorithm: ALGORITHM,
    subject: subject.name,
    publicKey: subject.publicKey,
    // From yesterday on, for devices whose clock is behind.
    notBefore: new Date(Date.now() - DAY_MS),
    notAfter: new Date(Date.now() + LIFETIME_DAYS * DAY_MS),
    extensions,
  });
  return `${certificate.toString('pem')}\n`;
}

/**
 * A certificate for these names and IPv4 addresses, its key, and the authority that devices are to trust, all as PEM.
 * The authority's key is thrown away, so nobody can use that trust to pose as another site.
 */
export async function createCertificates(hosts) {
  const authority = await createIdentity('QEL home authority');
  const server = await createIdentity('QEL server');
  return {
    authority: await issue(authority, authority, [
      new BasicConstraintsExtension(true, undefined, true),
      new KeyUsagesExtension(KeyUsageFlags.keyCertSign, true),
      authority.identifier,
    ]),
    certificate: await issue(authority, server, [
      new BasicConstraintsExtension(false, undefined, true),
      new KeyUsagesExtension(KeyUsageFlags.digitalSignature, true),
      new ExtendedKeyUsageExtension([ExtendedKeyUsage.serverAuth]),
      new AuthorityKeyIdentifierExtension(authority.identifier.keyId),
      new SubjectAlternativeNameExtension(hosts.map((value) => ({ type: isIPv4(value) ? 'ip' : 'dns', value }))),
    ]),
    key: KeyObject.from(server.privateKey).export({ type: 'pkcs8', format: 'pem' }),
  };
}
