/*
 * Follows one person's key through its life: new, trusted, changed, accepted. A second test starts
 * from damaged storage. Storage is in memory and the clock is a counter.
 */
import { expect, it } from 'vitest';
import { createMemoryStorage } from '../native/testing/memoryStorage';
import { createTrustStore } from './trust';

const STORED = 'qel_tofu_peer_keys_v1';
const jwk = (x: string) => JSON.stringify({ kty: 'EC', crv: 'P-256', x, y: 'y' });

it("trusts a person's first key, and tells when it changes until the new one is accepted", async () => {
  const storage = createMemoryStorage();
  let time = 1000;
  const trust = createTrustStore(storage, () => time++);

  const first = await trust.verifyOrTrustPeerKey('anna', jwk('1'));
  expect(first.status).toBe('new');
  expect(await trust.verifyOrTrustPeerKey('anna', jwk('1'))).toEqual({ ...first, status: 'trusted' });

  // The clock moves on with each reading and a write stores the time, so an unwanted write would
  // show in this text. Neither a changed key nor an unreadable one may cause one.
  const before = storage.getItem(STORED);
  const previousFingerprint = first.fingerprint;
  const changed = await trust.verifyOrTrustPeerKey('anna', jwk('2'));
  expect(changed).toMatchObject({ status: 'changed', previousFingerprint });
  expect(await trust.verifyOrTrustPeerKey('anna', '')).toEqual({
    status: 'changed',
    fingerprint: '',
    previousFingerprint,
  });
  expect(await trust.verifyOrTrustPeerKey('boris', 'не ключ')).toEqual({ status: 'new', fingerprint: '' });
  expect(storage.getItem(STORED)).toBe(before);

  await trust.acceptNewPeerKey('anna', jwk('2'));
  expect((await trust.verifyOrTrustPeerKey('anna', jwk('2'))).status).toBe('trusted');
});

// Broken JSON, a list, an entry that is no record and a fingerprint that is no text all count as
// nothing stored. The second call proves that the new entry replaces them.
it.each(['{', '[]', '{"anna": 5}', '{"anna": {"fingerprint": 5}}'])(
  'survives what it finds stored: %s',
  async (text) => {
    const trust = createTrustStore(createMemoryStorage({ [STORED]: text }));
    expect((await trust.verifyOrTrustPeerKey('anna', jwk('1'))).status).toBe('new');
    expect((await trust.verifyOrTrustPeerKey('anna', jwk('1'))).status).toBe('trusted');
  },
);
