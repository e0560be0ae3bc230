import { fromBase64, toBase64 } from '../../../protocol/crypto/encoding';
import { subtle } from '../../../protocol/crypto/platform';
import type { TextStorage } from '../platform';
import { clearDesktopSecureStorage, type DesktopApi, readDesktopMasterKey } from './desktopStorage';
import { createDatabaseKeyStore, createMemoryKeyStore, type KeyStore } from './keyStore';
import { quietStorage } from './quietStorage';
import { forgetRoomCodes, loadEncryptedRoomCodes, saveEncryptedRoomCodes } from './roomCodes';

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

const HAS_VAULT_KEY_STORAGE = 'qel_has_vault_key';
/** Older clients left the key's bytes here. */
const LEGACY_MASTER_KEY_STORAGE = 'qel_master_key';
const CHANNEL_NAME = 'qel_key_vault_v1';

/** The vault of a browser: its pages share the keys and are notified of new ones. */
export function createKeyVault({ storage, indexedDB = ownDatabases(), desktopApi }: VaultPlaces): KeyVault {
  // Without a database nothing can lie in it either: memory serves for this run.
  const keys = indexedDB ? createDatabaseKeyStore(indexedDB) : createMemoryKeyStore();
  return assembleVault({ storage, keys, isLasting: Boolean(indexedDB), desktopApi, channel: openChannel() });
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
  const texts = quietStorage(storage);
  const listeners = new Set<() => void>();
  /** Also serves when the browser refuses to store anything. */
  let masterKey: CryptoKey | null = null;
  /** Counts changes of `masterKey`, so that a slow read doesn't bring back an old one. */
  let changes = 0;
  let lastTask: Promise<unknown> = Promise.resolve();

  /** One after the other: what a new sign-in stores must not fall to the clearing of the last logout. */
  function enqueue<Result>(task: () => Promise<Result>): Promise<Result> {
    const running = lastTask.then(task);
    lastTask = running.catch(() => {});
    return running;
  }

  function remember(key: CryptoKey | null): void {
    masterKey = key;
    changes += 1;
  }

  async function store(key: CryptoKey): Promise<void> {
    texts.removeItem(LEGACY_MASTER_KEY_STORAGE);
    const stored = (await succeeds(keys.write({ master: key, pending: null }))) && isLasting;
    // An older key may still lie there: without the hint, the next start asks for the password.
    if (!stored) return texts.removeItem(HAS_VAULT_KEY_STORAGE);
    texts.setItem(HAS_VAULT_KEY_STORAGE, '1');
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
    else if (key) texts.setItem(HAS_VAULT_KEY_STORAGE, '1');
    key ??= await adopt(texts.getItem(LEGACY_MASTER_KEY_STORAGE) ?? '');
    texts.removeItem(LEGACY_MASTER_KEY_STORAGE);
    key ??= await adopt(readDesktopMasterKey(desktopApi));
    if (key) return { state: 'found', key };
    return { state: stored ? 'empty' : 'unreadable' };
  }

  async function loadMasterKeyFromVault(): Promise<VaultContent> {
    if (masterKey) return { state: 'found', key: masterKey };
    const before = changes;
    const content = await enqueue(lookUp);
    // Signed out or replaced meanwhile: what was read is out of date.
    if (changes !== before) return loadMasterKeyFromVault();
    if (content.state === 'found') remember(content.key);
    return content;
  }

  function forgetTexts(): void {
    texts.removeItem(HAS_VAULT_KEY_STORAGE);
    texts.removeItem(LEGACY_MASTER_KEY_STORAGE);
    forgetRoomCodes(texts);
  }

  channel?.addEventListener('message', () => {
    remember(null);
    for (const listener of listeners) listener();
  });

  return {
    saveMasterKeyToVault(key) {
      remember(key);
      return enqueue(() => store(key));
    },

    loadMasterKeyFromVault,

    hasVaultKeyHint: () =>
      texts.getItem(HAS_VAULT_KEY_STORAGE) === '1' || texts.getItem(LEGACY_MASTER_KEY_STORAGE) !== null,

    savePendingKey: (key, kdfSalt) =>
      enqueue(async () => (await succeeds(keys.write({ pending: { key, kdfSalt } }))) && isLasting),

    dropPendingKey: () => enqueue(() => keys.write({ pending: null })).catch(() => {}),

    hasPendingKey: () => enqueue(async () => Boolean((await keys.read()).pending)).catch(() => false),

    settlePendingKey: (kdfSalt) =>
      enqueue(async () => {
        const stored = await keys.read().catch(() => null);
        if (!stored?.pending || stored.pending.kdfSalt !== kdfSalt) return null;
        const { key } = stored.pending;
        const codes = await loadEncryptedRoomCodes(texts, stored.master).catch(() => null);
        remember(key);
        await store(key);
        if (codes) await saveEncryptedRoomCodes(texts, key, codes).catch(() => {});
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

    loadRoomCodes: (key) => enqueue(() => loadEncryptedRoomCodes(texts, key)).catch(() => ({})),
    saveRoomCodes: (key, codes) => enqueue(() => saveEncryptedRoomCodes(texts, key, codes)).catch(() => {}),

    onKeyReplaced(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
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

function openChannel(): BroadcastChannel | undefined {
  return typeof BroadcastChannel === 'undefined' ? undefined : new BroadcastChannel(CHANNEL_NAME);
}
