// npm run certificate -- [further names and IPv4 addresses]
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { networkInterfaces } from 'node:os';
import { domainToASCII } from 'node:url';
import { installPackages, requireRights } from './setup.mjs';

/** npm runs its scripts in the project's folder. */
const FOLDER = 'data/tls';
const START = `npm start -- --tls-cert ${FOLDER}/server.crt --tls-key ${FOLDER}/server.key`;

function refuse(reason) {
  console.error(reason);
  process.exit(1);
}

function readHost(text) {
  const host = /[:/]/.test(text) ? '' : domainToASCII(text);
  if (!/^[a-z\d][a-z\d.-]*$/.test(host)) refuse(`"${text}" is not a name or an IPv4 address without a port.`);
  return host;
}

const ownAddresses = Object.values(networkInterfaces())
  .flat()
  .filter(({ family }) => family === 'IPv4')
  .map(({ address }) => address);
const hosts = [...new Set([...process.argv.slice(2).map(readHost), 'localhost', ...ownAddresses])];

if (existsSync(`${FOLDER}/server.key`)) {
  refuse(`${FOLDER} already has a certificate. To start with it: ${START}
To make a new one, delete that folder first. Every device must trust the new one.`);
}
requireRights(existsSync('data') ? 'data' : '.');
installPackages();
// Only now: this may be the first command after a fresh clone, and the module needs a package.
const { createCertificates } = await import('./x509.mjs');
const { authority, certificate, key } = await createCertificates(hosts);
mkdirSync(FOLDER, { recursive: true, mode: 0o700 });
writeFileSync(`${FOLDER}/authority.crt`, authority);
writeFileSync(`${FOLDER}/server.crt`, certificate);
writeFileSync(`${FOLDER}/server.key`, key, { mode: 0o600 });

console.log(`Made a certificate for ${hosts.join(', ')}.

1. Have every device trust ${FOLDER}/authority.crt (docs/devices.md says how).
2. ${START}`);
