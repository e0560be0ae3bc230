/*
 * Recomputes verifiers, keys and fingerprints with Node's hashing, PBKDF2 and ECDH, and compares
 * them with what the derivations give. Verifiers are compared as text. Derived keys can't be
 * exported, so `expectSameKey` seals a text with the key and opens it with the expected bytes,
 * which ties the tests to the sealed form as well. The later groups also cover damaged or missing
 * keys, which must give null or an empty text instead of an error.
 */
import { createDecipheriv, createECDH, createHash, pbkdf2Sync } from 'node:crypto';
import { describe, expect, it, vi } from 'vitest';
import {
  deriveAuthPassword,
  deriveGroupRoomKey,
  deriveLegacyAuthPassword,
  deriveLegacyV1AuthHash,
  deriveMasterKeyForVersion,
} from './derive';
import { computePublicKeyFingerprint, deriveDmSharedKey, generateUserEcdhKeyPair, inviteContext } from './keyPair';
import { computeSafetyNumber } from './safetyNumber';
import { decryptString, encryptString } from './texts';

/*
 * Accounts and messages that exist already depend on these answers. They are worked out here by other means,
 * from texts written out once more: a change of either side must fail.
 */
const sha256 = (data: string | Buffer) => createHash('sha256').update(data).digest();
const stretch = (material: string | Buffer, salt: string, rounds: number) =>
  pbkdf2Sync(material, salt, rounds, 32, 'sha256');

/** Opens a sealed text with the bytes of a key. */
function openWith(key: Buffer, sealed: string): string {
  // "e2ee:v1:iv:data" splits into four parts, as Base64 has no colon; the first two are the
  // prefix.
  const [, , iv = '', data = ''] = sealed.split(':');
  const bytes = Buffer.from(data, 'base64');
  const decipher = createDecipheriv('aes-256-gcm', key, Buffer.from(iv, 'base64'));
  // Web Crypto appends the 16-byte tag to the sealed bytes, while Node wants it apart and before
  // `final`, which throws if the key is wrong.
  decipher.setAuthTag(bytes.subarray(-16));
  return decipher.update(bytes.subarray(0, -16), undefined, 'utf8') + decipher.final('utf8');
}

async function expectSameKey(key: CryptoKey, expected: Buffer) {
  expect(key.extractable).toBe(false);
  expect(openWith(expected, await encryptString(key, 'Привет'))).toBe('Привет');
}

describe('login verifiers', () => {
  it('keep their fixed texts', async () => {
    expect(await deriveAuthPassword('пароль')).toBe(sha256('qel_auth_v2:пароль').toString('hex'));
    expect(await deriveLegacyV1AuthHash('пароль')).toBe(sha256('пароль_qel_salt').toString('hex'));
    const legacy = sha256('qel_auth_v1:anna:пароль').toString('hex');
    for (const name of ['anna', ' @Anna ', 'ANNA']) {
      expect(await deriveLegacyAuthPassword(name, 'пароль')).toBe(legacy);
    }
  });
});

describe('master key', () => {
  const legacy = stretch('пароль', 'qel_legacy_master_key_salt_v1', 60_000);

  it('of version 4 depends on the salt of the account', async () => {
    const key = await deriveMasterKeyForVersion('пароль', { kdfVersion: 4, kdfSalt: '00ff' });
    // The salt goes in as the characters "00ff" after the prefix, not as the two bytes they could
    // spell.
    await expectSameKey(key, stretch('пароль', 'qel_master_kdf_v4:00ff', 600_000));
  });

  // An empty salt under version 4, a salt under version 3 and an empty record all take the legacy
  // branch, since the new one needs both the version and a salt.
  it.each([{ kdfVersion: 4, kdfSalt: '' }, { kdfVersion: 3, kdfSalt: '00ff' }, {}])(
    'of an older account needs only the password: %o',
    async (account) => expectSameKey(await deriveMasterKeyForVersion('пароль', account), legacy),
  );
});

it('the key of a group ignores letter case and space around the secret', async () => {
  // The normalised secret serves twice, as the material and as the end of the salt, so both must
  // change together.
  const expected = stretch('ABCDEF12', 'qel_group_room_key_v1:ABCDEF12', 25_000);
  for (const secret of ['abcdef12', ' ABCdef12\n']) await expectSameKey(await deriveGroupRoomKey(secret), expected);
});

describe('key pairs', () => {
  const makePerson = async (password: string) => {
    const masterKey = await deriveMasterKeyForVersion(password, {});
    return { masterKey, ...(await generateUserEcdhKeyPair(masterKey)) };
  };
  type Person = Awaited<ReturnType<typeof makePerson>>;
  const pairKey = (own: Person, peer: Person, context: string) =>
    deriveDmSharedKey(own.masterKey, own.encryptedPrivateKey, peer.publicKeyJwk, context);

  it('give both people the same key, another one for each context', async () => {
    const [anna, boris] = await Promise.all([makePerson('a'), makePerson('b')]);
    const [ofAnna, ofBoris] = [await pairKey(anna, boris, 'room'), await pairKey(boris, anna, 'room')];
    if (!ofAnna || !ofBoris) throw new Error('no key');

    const ecdh = createECDH('prime256v1');
    const own = JSON.parse(await decryptString(anna.masterKey, anna.encryptedPrivateKey));
    const peer = JSON.parse(boris.publicKeyJwk);
    ecdh.setPrivateKey(own.d, 'base64url');
    // An uncompressed point is the byte 04, then x and y. Each coordinate of a P-256 JWK has its
    // full 32 bytes, so the hexadecimal parts join without padding.
    const point = [
      '04',
      Buffer.from(peer.x, 'base64url').toString('hex'),
      Buffer.from(peer.y, 'base64url').toString('hex'),
    ];
    // `computeSecret` gives the 32-byte x coordinate of the shared point, the same 256 bits that
    // `deriveBits` returns.
    const expected = stretch(ecdh.computeSecret(point.join(''), 'hex'), 'qel_pairkey_v1:room', 5_000);
    await expectSameKey(ofAnna, expected);
    await expectSameKey(ofBoris, expected);

    const invite = await pairKey(anna, boris, inviteContext('room'));
    // `decryptString` doesn't throw for a wrong key but gives a placeholder, so a differing key
    // shows as a differing text.
    expect(await decryptString(invite, await encryptString(ofAnna, 'x'))).not.toBe('x');
  });

  it('give nothing when a key is missing, damaged or under another master key', async () => {
    // `deriveDmSharedKey` logs the errors it catches; the spy keeps them out of the test output.
    const warn = vi.spyOn(console, 'error').mockImplementation(() => {});
    const [anna, boris] = await Promise.all([makePerson('a'), makePerson('b')]);
    // "AAAA" decodes to three bytes, too short for a coordinate, so this key parses as JSON but
    // fails at import.
    const offCurve = JSON.stringify({ ...JSON.parse(boris.publicKeyJwk), x: 'AAAA' });
    expect(await pairKey({ ...anna, masterKey: boris.masterKey }, boris, 'room')).toBeNull();
    // The empty text returns before any work, "{" fails to parse, and "null" parses but has no
    // members to read.
    for (const publicKeyJwk of ['', '{', 'null', offCurve]) {
      expect(await pairKey(anna, { ...boris, publicKeyJwk }, 'room')).toBeNull();
    }
    warn.mockRestore();
  });
});

describe('what people compare', () => {
  // Extra members, and y before x, show that only the four members in `bare` count, in their fixed
  // order.
  const jwk = (x: string, y: string) => JSON.stringify({ ext: true, key_ops: [], kty: 'EC', y, x, crv: 'P-256' });
  const first = jwk('AAAA', 'Яя');
  const second = jwk('aaaa', 'bbbb');
  const bare = ['{"crv":"P-256","kty":"EC","x":"AAAA","y":"Яя"}', '{"crv":"P-256","kty":"EC","x":"aaaa","y":"bbbb"}'];

  it('the safety number is the same for both, in 12 groups of 5 digits', async () => {
    // "AAAA" sorts before "aaaa" by character code (65 against 97), so `first` leads whichever way
    // the arguments come.
    let digest = sha256(bare.join('|'));
    for (let round = 0; round < 5; round += 1) digest = sha256(digest);
    const ring = Buffer.concat([digest, digest]);
    // Group g starts at floor(g × 32 / 12): 1 gives 2, 2 gives 5, and 11 gives 29, whose three
    // bytes end the digest.
    const offsets = [0, 2, 5, 8, 10, 13, 16, 18, 21, 24, 26, 29];
    const expected = offsets.map((offset) => String(ring.readUIntBE(offset, 3) % 100_000).padStart(5, '0')).join(' ');

    expect(await computeSafetyNumber(first, second)).toBe(expected);
    expect(await computeSafetyNumber(second, first)).toBe(expected);
  });

  it('a fingerprint ignores what does not belong to the key', async () => {
    expect(await computePublicKeyFingerprint(first)).toBe(
      sha256(bare[0] ?? '')
        .toString('hex')
        .slice(0, 32),
    );
  });

  // "[]" passes as an object but lacks the members; the last case has an empty x, which counts as
  // missing.
  it.each(['', '{', '[]', 'null', jwk('', 'bbbb')])('an invalid key has neither: %s', async (broken) => {
    expect(await computePublicKeyFingerprint(broken)).toBe('');
    expect(await computeSafetyNumber(first, broken)).toBe('');
  });
});
