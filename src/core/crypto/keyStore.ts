export interface PendingKey {
  key: CryptoKey;
  kdfSalt: string;
}

export interface StoredKeys {
  master: CryptoKey | null;
  /** Lies beside the old key until it is known which of them the account uses. */
  pending: PendingKey | null;
}

/** Keeps key handles between starts, never their bytes. Everything here may throw. */
export interface KeyStore {
  read(): Promise<StoredKeys>;
  /** Replaces what is named, all of it or nothing; null removes. */
  write(keys: Partial<StoredKeys>): Promise<void>;
}

const VAULT_DB_NAME = 'qel_key_vault_v1';
const VAULT_DB_VERSION = 1;
const VAULT_KEYS_STORE = 'keys';
const MASTER_KEY_ID = 'master_key';
const PENDING_KEY_ID = 'pending_key';

/** The browser's object database stores keys as they are: one that can't be exported stays so. */
export function createDatabaseKeyStore(factory: IDBFactory): KeyStore {
  async function withKeys<Result>(
    mode: IDBTransactionMode,
    use: (keys: IDBObjectStore) => Promise<Result> | Result,
  ): Promise<Result> {
    const opening = factory.open(VAULT_DB_NAME, VAULT_DB_VERSION);
    opening.onupgradeneeded = () => opening.result.createObjectStore(VAULT_KEYS_STORE);
    const database = await answerOf(opening);
    try {
      // A lost key costs every message, so it must have reached the disk.
      const transaction = database.transaction(VAULT_KEYS_STORE, mode, { durability: 'strict' });
      const done = new Promise<void>((resolve, reject) => {
        transaction.oncomplete = () => resolve();
        transaction.onabort = () => reject(transaction.error ?? new Error('Key vault transaction aborted'));
      });
      const [result] = await Promise.all([use(transaction.objectStore(VAULT_KEYS_STORE)), done]);
      return result;
    } finally {
      database.close();
    }
  }

  return {
    read: () =>
      withKeys('readonly', async (keys) => {
        const [master, pending] = await Promise.all([
          answerOf<unknown>(keys.get(MASTER_KEY_ID)),
          answerOf<unknown>(keys.get(PENDING_KEY_ID)),
        ]);
        return { master: master instanceof CryptoKey ? master : null, pending: (pending as PendingKey) ?? null };
      }),
    write: ({ master, pending }) =>
      withKeys('readwrite', (keys) => {
        if (master !== undefined) replace(keys, MASTER_KEY_ID, master);
        if (pending !== undefined) replace(keys, PENDING_KEY_ID, pending);
      }),
  };
}

/** For places without an object database: the keys live as long as this object. */
export function createMemoryKeyStore(): KeyStore {
  let stored: StoredKeys = { master: null, pending: null };
  return {
    read: async () => stored,
    write: async (keys) => {
      stored = { ...stored, ...keys };
    },
  };
}

function replace(keys: IDBObjectStore, id: string, value: unknown): void {
  if (value === null) keys.delete(id);
  else keys.put(value, id);
}

function answerOf<Result>(request: IDBRequest<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}
