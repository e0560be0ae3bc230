/*
 * Runs the key vault through sign-in, reload, sign-out, key change and move from older clients,
 * with the browser's own Web Crypto. Text storage is in memory and shared by all pages of a test,
 * so a second openPage() sees what the first left behind, as after a reload. Keys come back
 * without their bytes, and expectKey therefore compares them by use. Several tests leave out an
 * await on purpose, because the order in which overlapping saves, loads and clears take effect is
 * what they check.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { toBase64 } from '../../../protocol/crypto/encoding';
import { decryptString, encryptString } from '../../../protocol/crypto/texts';
import { createMemoryStorage } from '../native/testing/memoryStorage';
import type { TextStorage } from '../platform';
import type { DesktopApi } from './desktopStorage';
import { createMemoryVault } from './testing/memoryVault';
import { createKeyVault, type KeyVault } from './vault';

const HINT = 'qel_has_vault_key';
const LEGACY_KEY = 'qel_master_key';
const LEGACY_CODES = 'qel_room_codes';

let storage: TextStorage;
/** A page of this browser; asking again is a reload, or a second page. */
const openPage = (places: { indexedDB?: IDBFactory | null; desktopApi?: DesktopApi } = {}) =>
  createKeyVault({ storage, ...places });

const makeKey = (extractable = false) =>
  crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, extractable, ['encrypt', 'decrypt']);

async function bytesOf(key: CryptoKey): Promise<string> {
  return toBase64(new Uint8Array(await crypto.subtle.exportKey('raw', key)));
}

/**
 * A key that can't be exported can't be compared by its bytes, so the expected key seals a text
 * and the loaded one has to open it.
 */
async function expectKey(vault: KeyVault, expected: CryptoKey) {
  const content = await vault.loadMasterKeyFromVault();
  if (content.state !== 'found') throw new Error(`no key: ${content.state}`);
  expect(content.key.extractable).toBe(false);
  expect(await decryptString(content.key, await encryptString(expected, 'тот же'))).toBe('тот же');
}

/**
 * Fails on opening, unlike null, which means that there is no database at all. The vault tells the
 * two apart when loading: 'unreadable' here, 'empty' there.
 */
const brokenDatabases = {
  open() {
    throw new DOMException('refused', 'UnknownError');
  },
} as unknown as IDBFactory;

beforeEach(async () => {
  storage = createMemoryStorage();
  // `storage` is new for each test, but a key kept outside it would outlast the test without this.
  await openPage().clearKeyVault();
});

describe('the master key', () => {
  it('survives a reload without ever giving away its bytes', async () => {
    const key = await makeKey();
    await openPage().saveMasterKeyToVault(key);
    expect(openPage().hasVaultKeyHint()).toBe(true);
    await expectKey(openPage(), key);
    // The hint is all that text storage holds; the key itself is not in it.
    expect(storage.names()).toEqual([HINT]);
  });

  it('is gone after signing out, also when the next person signs in at once', async () => {
    const [first, second] = await Promise.all([makeKey(), makeKey()]);
    const vault = openPage();
    const saving = vault.saveMasterKeyToVault(first);
    // Called while the save is still running. The hint has to be gone at once, and the save must
    // not bring the key back when it finishes.
    const clearing = vault.clearKeyVault();
    expect(vault.hasVaultKeyHint()).toBe(false);
    await Promise.all([saving, clearing]);
    expect(vault.hasVaultKeyHint()).toBe(false);
    expect(await vault.loadMasterKeyFromVault()).toEqual({ state: 'empty' });

    await vault.saveMasterKeyToVault(first);
    // The other way round: a clear that is still running must not take away the key saved after
    // it. The fresh page proves that this holds for what is stored as well.
    void vault.clearKeyVault();
    await vault.saveMasterKeyToVault(second);
    await expectKey(vault, second);
    await expectKey(openPage(), second);
  });

  it('does not come back when the person signs out while it is being read', async () => {
    await openPage().saveMasterKeyToVault(await makeKey());
    const vault = openPage();
    const loading = vault.loadMasterKeyFromVault();
    // The load began first, but signing out wins, and the key already being read is not handed
    // out.
    void vault.clearKeyVault();
    expect(await loading).toEqual({ state: 'empty' });
  });

  it('of older clients moves into the vault and keeps its bytes to itself from then on', async () => {
    // Extractable, because older clients stored the raw bytes and the test has to write them as
    // they did.
    const old = await makeKey(true);
    storage.setItem(LEGACY_KEY, await bytesOf(old));
    expect(openPage().hasVaultKeyHint()).toBe(true);
    await expectKey(openPage(), old);
    expect(storage.getItem(LEGACY_KEY)).toBeNull();
    // The plain copy is gone by now, so this one comes from the vault.
    await expectKey(openPage(), old);

    // Saving an extractable key has to give back one that isn't, which expectKey checks.
    await openPage().saveMasterKeyToVault(old);
    await expectKey(openPage(), old);

    await openPage().clearKeyVault();
    // Not Base64, so there is no key to move, and the hint must not promise one.
    storage.setItem(LEGACY_KEY, '*');
    expect(await openPage().loadMasterKeyFromVault()).toEqual({ state: 'empty' });
    expect(openPage().hasVaultKeyHint()).toBe(false);
  });

  it('lasts for this run where the browser stores nothing', async () => {
    const key = await makeKey();
    for (const indexedDB of [null, brokenDatabases]) {
      // The same object is asked again below, since here the key lives in its memory alone. A hint
      // or a `true` from savePendingKey would promise something that the next run can't find.
      const vault = openPage({ indexedDB });
      await vault.saveMasterKeyToVault(key);
      await expectKey(vault, key);
      expect(vault.hasVaultKeyHint()).toBe(false);
      expect(await vault.savePendingKey(key, 'salt')).toBe(false);
    }
    expect(await openPage({ indexedDB: null }).loadMasterKeyFromVault()).toEqual({ state: 'empty' });
    expect(await openPage({ indexedDB: brokenDatabases }).loadMasterKeyFromVault()).toEqual({ state: 'unreadable' });
  });

  it('is found in the storage of the desktop shell, and cleared there', async () => {
    const old = await makeKey(true);
    const bytes = await bytesOf(old);
    const calls: string[] = [];
    const desktopApi: DesktopApi = {
      secureAvailable: async () => true,
      secureGet: async () => bytes,
      // An older shell may throw here; clearing still has to go on to the other two calls.
      secureDelete: () => {
        throw new Error('old shell');
      },
      deleteSecureItem: (item) => calls.push(item),
      secureClear: () => calls.push('all'),
    };
    await expectKey(openPage({ desktopApi }), old);
    await openPage({ desktopApi }).clearKeyVault();
    // The exact list also shows that loading the key deleted nothing in the shell.
    expect(calls).toEqual(['master_key', 'all']);
    // secureGet would still return the bytes, but a shell that says it is unavailable is not
    // asked. The flag may be a plain value as well as a function.
    expect(await openPage({ desktopApi: { ...desktopApi, secureAvailable: false } }).loadMasterKeyFromVault()).toEqual({
      state: 'empty',
    });
  });
});

// Both kinds of vault have to behave alike, so the same tests run against each.
describe.each([
  ['a browser', () => openPage()],
  ['memory', createMemoryVault],
])('a change of the key in %s', (_, open) => {
  // The new key waits beside the old one, marked with its salt. A salt that doesn't match leaves
  // both where they are, so the matching one can still settle the change later.
  it('leaves both keys until the salt of the account tells which one is good', async () => {
    const [old, next] = await Promise.all([makeKey(), makeKey()]);
    const vault = open();
    await vault.saveMasterKeyToVault(old);
    await vault.saveRoomCodes(old, { room: 'secret-1' });
    expect(await vault.savePendingKey(next, 'new salt')).toBe(true);
    await expectKey(vault, old);

    expect(await vault.settlePendingKey('old salt')).toBeNull();
    await expectKey(vault, old);

    expect(await vault.settlePendingKey('new salt')).not.toBeNull();
    await expectKey(vault, next);
    // These were sealed under the old key, so settling must have sealed them again under the new
    // one.
    expect(await vault.loadRoomCodes(next)).toEqual({ room: 'secret-1' });
    // The waiting key has been used up, and settling twice does nothing more.
    expect(await vault.settlePendingKey('new salt')).toBeNull();
  });

  it('is over when a key is stored for good', async () => {
    const [old, next] = await Promise.all([makeKey(), makeKey()]);
    const vault = open();
    await vault.savePendingKey(old, 'salt');
    await vault.saveMasterKeyToVault(next);
    // The salt would match, but storing a key for good has dropped the waiting one; otherwise it
    // would now replace the newer key.
    expect(await vault.settlePendingKey('salt')).toBeNull();
    await expectKey(vault, next);
  });
});

it('other pages hear of a new key and load it', async () => {
  const [old, next] = await Promise.all([makeKey(), makeKey()]);
  const [first, second] = [openPage(), openPage()];
  await first.saveMasterKeyToVault(old);
  await expectKey(second, old);
  // Listens before the save, so the notice can't be missed. The second page has already loaded the
  // old key and must not go on using it.
  const heard = new Promise<void>((resolve) => second.onKeyReplaced(resolve));
  await first.saveMasterKeyToVault(next);
  await heard;
  await expectKey(second, next);
});

describe('room secrets', () => {
  it('lie under the master key', async () => {
    const [key, other] = await Promise.all([makeKey(), makeKey()]);
    await openPage().saveRoomCodes(key, { room: 'secret-1' });
    // One entry in all of storage, and it is sealed.
    expect(storage.names().map((name) => storage.getItem(name))).toEqual([expect.stringMatching(/^e2ee:v1:/)]);
    expect(await openPage().loadRoomCodes(key)).toEqual({ room: 'secret-1' });
    // The wrong key gives an empty map and no error.
    expect(await openPage().loadRoomCodes(other)).toEqual({});
    // Saving without a key does nothing; it must not overwrite the sealed map with an empty one.
    await openPage().saveRoomCodes(null, {});
    expect(await openPage().loadRoomCodes(key)).toEqual({ room: 'secret-1' });
  });

  it('of older clients are sealed as soon as there is a key; newer ones win', async () => {
    const key = await makeKey();
    // An empty code, an empty room id and a code that is no text are all left out when this is
    // read.
    const plain = JSON.stringify({ a: 'old-a', b: 'old-b', c: '', '': 'nowhere', d: 5 });
    await openPage().saveRoomCodes(key, { b: 'new-b' });
    storage.setItem(LEGACY_CODES, plain);
    // Without a key the sealed "new-b" can't be read, so the old value shows for now. The plain
    // map stays where it is, since it can't be sealed yet.
    expect(await openPage().loadRoomCodes(null)).toEqual({ a: 'old-a', b: 'old-b' });
    expect(storage.getItem(LEGACY_CODES)).toBe(plain);

    expect(await openPage().loadRoomCodes(key)).toEqual({ a: 'old-a', b: 'new-b' });
    expect(storage.getItem(LEGACY_CODES)).toBeNull();
    // Read once more without the plain map, which proves that the merged one was stored.
    expect(await openPage().loadRoomCodes(key)).toEqual({ a: 'old-a', b: 'new-b' });
  });

  it('survive storage that throws and texts that make no sense', async () => {
    const key = await makeKey();
    // Whatever is asked of this storage is a function that throws, so reading, writing and
    // removing all fail.
    const throwing = new Proxy(storage, {
      get: () => () => {
        throw new DOMException('full', 'QuotaExceededError');
      },
    });
    const vault = createKeyVault({ storage: throwing });
    await vault.saveRoomCodes(key, { room: 'secret-1' });
    expect(await vault.loadRoomCodes(key)).toEqual({});
    // Valid JSON, but a list and not a map of rooms.
    storage.setItem(LEGACY_CODES, '["list"]');
    expect(await openPage().loadRoomCodes(key)).toEqual({});
  });
});
