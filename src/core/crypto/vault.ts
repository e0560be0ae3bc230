/** Where the master key and the room secrets rest between starts. Nothing here raises. */
export interface KeyVault {
  saveMasterKey(key: CryptoKey): Promise<void>;
  loadMasterKey(): Promise<VaultContent>;
  /** Without waiting for the vault: whether a key was stored. */
  hasKeyHint(): boolean;
  /** Keeps a second key until the server's answer tells which one is good. */
  savePendingKey(key: CryptoKey, kdfSalt: string): Promise<boolean>;
  /** Ends the doubt: the pending key replaces the old one if the account's salt is its own, else it goes. */
  settlePendingKey(kdfSalt: string): Promise<CryptoKey | null>;
  clear(): Promise<void>;
  loadRoomCodes(masterKey: CryptoKey | null): Promise<Record<string, string>>;
  saveRoomCodes(masterKey: CryptoKey | null, codes: Record<string, string>): Promise<void>;
  /** Another page of this browser stored a new key. */
  onKeyReplaced(listener: () => void): () => void;
}

/** "empty" is certain, "unreadable" is not: only the first may ask for the password again. */
export type VaultContent = { state: 'found'; key: CryptoKey } | { state: 'empty' } | { state: 'unreadable' };
