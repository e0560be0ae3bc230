/*
 * Measures how quickly a list of 300 encrypted group chats shows its names and previews. The
 * account, the group codes and the messages are encrypted here, and the page gets the same
 * password and salt to open them. Each of five rounds times both the bare key derivations and the
 * whole list, so the result is a ratio that depends less on the machine.
 */
import { deriveAuthPassword, deriveGroupRoomKey, deriveMasterKeyV4 } from '../protocol/crypto/derive';
import { generateUserEcdhKeyPair } from '../protocol/crypto/keyPair';
import { generateGroupRoomSecret } from '../protocol/crypto/secrets';
import { encryptString } from '../protocol/crypto/texts';
import { startTestServer } from '../server/testing/testServer';
import { measureInPage, report } from './page';

const GROUPS = 300;
const ROUNDS = 5;
const PASSWORD = 'ladoga-2031';
const KDF_SALT = 'a'.repeat(32);

async function makeGroup(masterKey: CryptoKey, name: string) {
  // Each group has a secret of its own. The master key locks it for anna, and the message key is
  // derived from it, so every preview costs a derivation.
  const secret = generateGroupRoomSecret();
  return {
    name,
    members: { anna: { encryptedCode: await encryptString(masterKey, secret) } },
    messages: [{ from: 'anna', text: await encryptString(await deriveGroupRoomKey(secret), `Привет из «${name}»`) }],
  };
}

const masterKey = await deriveMasterKeyV4(PASSWORD, KDF_SALT);
const account = { username: 'anna', kdfSalt: KDF_SALT, authHash: await deriveAuthPassword(PASSWORD) };
const server = await startTestServer({
  accounts: [{ ...account, ...(await generateUserEcdhKeyPair(masterKey)) }],
  rooms: await Promise.all(Array.from({ length: GROUPS }, (_, index) => makeGroup(masterKey, `Беседа ${index}`))),
});

await measureInPage(new URL('./rooms.page.ts', import.meta.url), async (page) => {
  const times = { own: [] as number[], bare: [] as number[], keys: [] as number[] };
  for (let round = 0; round < ROUNDS; round += 1) {
    times.bare.push(await page.run<number>('deriveSideBySide', GROUPS));
    const list = await page.run<{ ms: number; keysBeforeNames: number }>(
      'openList',
      server.url,
      PASSWORD,
      KDF_SALT,
      GROUPS,
    );
    times.own.push(list.ms);
    times.keys.push(list.keysBeforeNames);
  }
  // The worst round counts for the keys, so a single early key is too many. For the times the best
  // rounds count, as disturbances add to them: 390 ms against 300 ms would just reach 1.3.
  report(`keys made before ${GROUPS} groups show their names`, Math.max(...times.keys), { atMost: 0 });
  report('all their previews, against deriving the keys alone', Math.min(...times.own) / Math.min(...times.bare), {
    atMost: 1.3,
  });
});
await server.close();
