// Node.js reads certificates but can't write them. This writes the two kinds that a home server needs (RFC 5280).
import { createHash, generateKeyPairSync, randomBytes, sign } from 'node:crypto';
import { isIPv4 } from 'node:net';

const DAY_MS = 24 * 60 * 60 * 1000;
/** Apple's devices refuse a server certificate that lasts longer than 825 days. */
const LIFETIME_DAYS = 820;

/** One value in DER: its tag, its length, its content. */
function der(tag, ...parts) {
  const content = Buffer.concat(parts.map((part) => Buffer.from(part)));
  const { length } = content;
  const size = length < 0x80 ? [length] : length < 0x100 ? [0x81, length] : [0x82, length >> 8, length & 0xff];
  return Buffer.concat([Buffer.from([tag, ...size]), content]);
}

const sequence = (...parts) => der(0x30, ...parts);
const set = (...parts) => der(0x31, ...parts);
const integer = (...bytes) => der(0x02, ...bytes);
const bits = (bytes, unused = 0) => der(0x03, [unused], bytes);
const octets = (bytes) => der(0x04, bytes);
const utf8 = (text) => der(0x0c, text);
const utcTime = (date) => der(0x17, `${date.toISOString().replace(/\D/g, '').slice(2, 14)}Z`);
const oid = (hex) => der(0x06, Buffer.from(hex, 'hex'));
const TRUE = der(0x01, [0xff]);

const OID = {
  commonName: oid('550403'),
  subjectKeyIdentifier: oid('551d0e'),
  keyUsage: oid('551d0f'),
  subjectAltName: oid('551d11'),
  basicConstraints: oid('551d13'),
  authorityKeyIdentifier: oid('551d23'),
  extendedKeyUsage: oid('551d25'),
  serverAuth: oid('2b06010505070301'),
  ecdsaWithSha256: oid('2a8648ce3d040302'),
};
const VERSION_3 = der(0xa0, integer([2]));
const SIGNS_CERTIFICATES = bits([0x04], 2);
const SIGNS_HANDSHAKES = bits([0x80], 7);

const extension = (id, value) => sequence(id, octets(value));
const criticalExtension = (id, value) => sequence(id, TRUE, octets(value));
const alternativeName = (host) => (isIPv4(host) ? der(0x87, host.split('.').map(Number)) : der(0x82, host));

function createIdentity(title) {
  const keys = generateKeyPairSync('ec', { namedCurve: 'P-256' });
  const publicKey = keys.publicKey.export({ type: 'spki', format: 'der' });
  const keyId = createHash('sha256').update(publicKey).digest().subarray(0, 20);
  // A device may still trust an earlier authority, and must be able to tell the two apart.
  const name = sequence(set(sequence(OID.commonName, utf8(`${title} ${keyId.toString('hex', 0, 4)}`))));
  return { name, keyId, publicKey, privateKey: keys.privateKey };
}

function issue(issuer, subject, extensions) {
  const algorithm = sequence(OID.ecdsaWithSha256);
  // From yesterday on, for devices whose clock is behind.
  const validity = [-1, LIFETIME_DAYS].map((days) => utcTime(new Date(Date.now() + days * DAY_MS)));
  const body = sequence(
    VERSION_3,
    integer([1], randomBytes(15)),
    algorithm,
    issuer.name,
    sequence(...validity),
    subject.name,
    subject.publicKey,
    der(0xa3, sequence(...extensions)),
  );
  const certificate = sequence(body, algorithm, bits(sign('sha256', body, issuer.privateKey)));
  const lines = certificate.toString('base64').match(/.{1,64}/g);
  return ['-----BEGIN CERTIFICATE-----', ...lines, '-----END CERTIFICATE-----', ''].join('\n');
}

/**
 * A certificate for these names and IPv4 addresses, its key, and the authority that devices are to trust, all as PEM.
 * The authority's key is thrown away, so nobody can use that trust to pose as another site.
 */
export function createCertificates(hosts) {
  const authority = createIdentity('QEL home authority');
  const server = createIdentity('QEL server');
  return {
    authority: issue(authority, authority, [
      criticalExtension(OID.basicConstraints, sequence(TRUE)),
      criticalExtension(OID.keyUsage, SIGNS_CERTIFICATES),
      extension(OID.subjectKeyIdentifier, octets(authority.keyId)),
    ]),
    certificate: issue(authority, server, [
      criticalExtension(OID.basicConstraints, sequence()),
      criticalExtension(OID.keyUsage, SIGNS_HANDSHAKES),
      extension(OID.extendedKeyUsage, sequence(OID.serverAuth)),
      extension(OID.authorityKeyIdentifier, sequence(der(0x80, authority.keyId))),
      extension(OID.subjectAltName, sequence(...hosts.map(alternativeName))),
    ]),
    key: server.privateKey.export({ type: 'pkcs8', format: 'pem' }),
  };
}
