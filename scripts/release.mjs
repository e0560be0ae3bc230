/*
 * Writes the next version's name and number into `public/version.json`.
 */
import { readFileSync, writeFileSync } from 'node:fs';

const HELP = `Names the next version, which open clients then offer

  npm run release                      the next number: "2.0 beta 26" after "2.0 beta 25"
  npm run release -- "2.1"             a name of your own
  npm run release -- "2.1" --shells    also for the Android and desktop programs, built anew
`;

const file = new URL('../public/version.json', import.meta.url);
const options = process.argv.slice(2);
const release = JSON.parse(readFileSync(file, 'utf8'));
/**
 * Counts up the digits at the end, so "2.0 beta 9" becomes "2.0 beta 10". A name that ends
 * otherwise stays as it is and meets the error below.
 */
const [version = release.webVersion.replace(/\d+$/, (number) => Number(number) + 1)] = options.filter(
  (option) => !option.startsWith('--'),
);

if (options.includes('--help')) {
  console.log(HELP);
} else if (version === release.webVersion) {
  console.error(`The version is "${version}" already. Name the next one: npm run release -- "${version}.1"`);
  process.exitCode = 1;
} else {
  // One above the higher of both: 41 and 38 give 42. Without `--shells`, `versionCode` stays at
  // 38.
  const code = Math.max(release.webVersionCode, release.versionCode) + 1;
  Object.assign(release, { webVersion: version, webVersionCode: code });
  if (options.includes('--shells')) {
    Object.assign(release, { name: `QEL Messenger ${version}`, version, versionCode: code });
  }
  writeFileSync(file, `${JSON.stringify(release, null, 2)}\n`);
  console.log(`The next version is "${version}". Start the server again, and open clients offer it.`);
}
