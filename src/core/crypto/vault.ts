import { fromBase64, toBase64 } from '../../../protocol/crypto/encoding';
import { subtle } from '../../../protocol/crypto/platform';
import type { TextStorage } from '../platform';
import { createLatest } from '../tools/latest';
import { createListeners } from '../tools/listeners';
import { createMutex } from '../tools/mutex';
import { openChannel } from '../tools/openChannel';
import { flag, plainText, storedValue } from '../tools/storedValue';
import { clearDesktopSecureStorage, type DesktopApi, readDesktopMasterKey } from './desktopStorage';
import { createDatabaseKeyStore, createMemoryKeyStore, type KeyStore } from './keyStore';
import { createRoomCodeStore } from './roomCodes';

/** Where the master key and the room secrets rest between starts. Nothing here raises. */
export interface KeyVault {
  /** This is the account's key from now on; a pending one goes. */
  saveMasterKeyToVault(key: CryptoKey): Promise<void>;
  loadMasterKeyFromVault(): Promise<VaultContent>;
  /** Without waiting for the vault: whether a key was stored. */
  hasVaultKeyHint(): boolean;
  /**
   * Keeps a second key beside the old one while the server is asked to accept it.
   * False when it could not be stored: then only this page knows it.
   */
  savePendingKey(key: CryptoKey, kdfSalt: string): Promise<boolean>;
  /** The server refused it. */
  dropPendingKey(): Promise<void>;
  /** Whether such a second key lies there, needed or not. */
  hasPendingKey(): Promise<boolean>;
  /**
   * For when the answer was lost, and for each start: if the account's salt is that of the pending key,
   * this key replaces the old one and is returned. Otherwise it waits on, since the request that makes
   * it good may still be under way in another page.
   */
  settlePendingKey(kdfSalt: string): Promise<CryptoKey | null>;
  clearKeyVault(): Promise<void>;
  loadRoomCodes(masterKey: CryptoKey | null): Promise<Record<string, string>>;
  saveRoomCodes(masterKey: CryptoKey | null, codes: Record<string, string>): Promise<void>;
  /** Another page of this browser stored a new key: load it. */
  onKeyReplaced(listener: () => void): () => void;
}

/** "empty" is certain, "unreadable" is not: only the first may ask for the password again. */
export type VaultContent = { state: 'found'; key: CryptoKey } | { state: 'empty' } | { state: 'unreadable' };

interface VaultPlaces {
  storage: TextStorage;
  /** The browser's own by default; null stands for a browser without one. */
  indexedDB?: IDBFactory | null;
  desktopApi?: DesktopApi;
}

const CHANNEL_NAME = 'qel_key_vault_v1';

/** The vault of a browser: its pages share the keys and are notified of new ones. */
export function createKeyVault({ storage, indexedDB = ownDatabases(), desktopApi }: VaultPlaces): KeyVault {
  // Without a database nothing can lie in it either: memory serves for this run.
  const keys = indexedDB ? createDatabaseKeyStore(indexedDB) : createMemoryKeyStore();
  return assembleVault({
    storage,
    keys,
    isLasting: Boolean(indexedDB),
    desktopApi,
    channel: openChannel(CHANNEL_NAME),
  });
}

interface VaultParts {
  storage: TextStorage;
  keys: KeyStore;
  /** Whether the keys outlive the page. */
  isLasting: boolean;
  desktopApi?: DesktopApi;
  channel?: BroadcastChannel;
}

export function assembleVault({ storage, keys, isLasting, desktopApi, channel }: VaultParts): KeyVault {
  const roomCodes = createRoomCodeStore(storage);
  const hasKey = storedValue({ storage, key: 'qel_has_vault_key', form: flag, otherwise: false });
  /** Older clients left the key's bytes here. */
  const legacyKey = storedValue({ storage, key: 'qel_master_key', form: plainText, otherwise: '' });
  const replacements = createListeners<void>();
  /** Also serves when the browser refuses to store anything. */
  let masterKey: CryptoKey | null = null;
  const reads = createLatest();
  /** One after the other: what a new sign-in stores must not fall to the clearing of the last logout. */
  const enqueue = createMutex();

  function remember(key: CryptoKey | null): void {
    masterKey = key;
    // A slow read must not bring back an old one.
    reads.cancel();
  }

  async function store(key: CryptoKey): Promise<void> {
    legacyKey.remove();
    const stored = (await succeeds(keys.write({ master: key, pending: null }))) && isLasting;
    // An older key may still lie there: without the hint, the next start asks for the password.
    if (!stored) return hasKey.remove();
    hasKey.save(true);
    channel?.postMessage('key replaced');
  }

  /** Turns bytes that older clients left behind into a key that keeps them to itself. */
  async function adopt(found: string | Promise<string>): Promise<CryptoKey | null> {
    try {
      const bytes = await found;
      if (!bytes) return null;
      const key = await importMasterKey(bytes);
      await store(key);
      return key;
    } catch {
      return null;
    }
  }

  async function lookUp(): Promise<VaultContent> {
    const stored = await keys.read().catch(() => null);
    let key = stored?.master ?? null;
    if (key?.extractable) key = await adopt(exportKey(key));
    else if (key) hasKey.save(true);
    key ??= await adopt(legacyKey.load());
    legacyKey.remove();
    key ??= await adopt(readDesktopMasterKey(desktopApi));
    if (key) return { state: 'found', key };
    return { state: stored ? 'empty' : 'unreadable' };
  }

  async function loadMasterKeyFromVault(): Promise<VaultContent> {
    if (masterKey) return { state: 'found', key: masterKey };
    const read = reads.begin();
    const content = await enqueue(lookUp);
    // Signed out or replaced meanwhile: what was read is out of date.
    if (!read.accept()) return loadMasterKeyFromVault();
    if (content.state === 'found') remember(content.key);
    return content;
  }

  function forgetTexts(): void {
    hasKey.remove();
    legacyKey.remove();
    roomCodes.forgetRoomCodes();
  }

  channel?.addEventListener('message', () => {
    remember(null);
    replacements.emit();
  });

  return {
    saveMasterKeyToVault(key) {
      remember(key);
      return enqueue(() => store(key));
    },

    loadMasterKeyFromVault,

    hasVaultKeyHint: () => hasKey.load() || legacyKey.load() !== '',

    savePendingKey: (key, kdfSalt) =>
      enqueue(async () => (await succeeds(keys.write({ pending: { key, kdfSalt } }))) && isLasting),

    dropPendingKey: () => enqueue(() => keys.write({ pending: null })).catch(() => {}),

    hasPendingKey: () => enqueue(async () => Boolean((await keys.read()).pending)).catch(() => false),

    settlePendingKey: (kdfSalt) =>
      enqueue(async () => {
        const stored = await keys.read().catch(() => null);
        if (!stored?.pending || stored.pending.kdfSalt !== kdfSalt) return null;
        const { key } = stored.pending;
        const codes = await roomCodes.loadEncryptedRoomCodes(stored.master).catch(() => null);
        remember(key);
        await store(key);
        if (codes) await roomCodes.saveEncryptedRoomCodes(key, codes).catch(() => {});
        return key;
      }),

    clearKeyVault() {
      remember(null);
      forgetTexts();
      return enqueue(async () => {
        await succeeds(keys.write({ master: null, pending: null }));
        // Once more, for what was still being written when the page logged out.
        forgetTexts();
        await clearDesktopSecureStorage(desktopApi);
      });
    },

    loadRoomCodes: (key) => enqueue(() => roomCodes.loadEncryptedRoomCodes(key)).catch(() => ({})),
    saveRoomCodes: (key, codes) => enqueue(() => roomCodes.saveEncryptedRoomCodes(key, codes)).catch(() => {}),

    onKeyReplaced: replacements.add,
  };
}

async function importMasterKey(bytes: string): Promise<CryptoKey> {
  return subtle().importKey('raw', fromBase64(bytes), 'AES-GCM', false, ['encrypt', 'decrypt']);
}

async function exportKey(key: CryptoKey): Promise<string> {
  return toBase64(new Uint8Array(await subtle().exportKey('raw', key)));
}

async function succeeds(writing: Promise<void>): Promise<boolean> {
  try {
    await writing;
    return true;
  } catch {
    return false;
  }
}

/** Some browsers throw at the mere question. */
function ownDatabases(): IDBFactory | null {
  try {
    return globalThis.indexedDB ?? null;
  } catch {
    return null;
  }
}
