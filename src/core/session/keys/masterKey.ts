/*
 * Holds the account's master key in memory, reads it from the vault when first needed, and runs
 * work with it through a gate.
 */
import type { KeyVault } from '../../crypto/vault';
import { Failure } from '../../failure';
import { MISSING_KEY_TEXT } from '../layoutPolicy';
import { createKeyGate } from './keyGate';

/** The key under which everything of the account lies. */
export type MasterKey = ReturnType<typeof createMasterKey>;

export function createMasterKey(vault: KeyVault) {
  const gate = createKeyGate();
  let key: CryptoKey | null = null;
  let loading: ReturnType<KeyVault['loadMasterKeyFromVault']> | null = null;

  function set(next: CryptoKey | null) {
    key = next;
    loading = null;
  }

  async function get(): Promise<CryptoKey | null> {
    if (key) return key;
    loading ??= vault.loadMasterKeyFromVault();
    const request = loading;
    const content = await request;
    // A set() during the read clears `loading`, so a late vault result can't overwrite the newer
    // key, or bring one back after set(null).
    if (loading === request) {
      loading = null;
      if (content.state === 'found') key = content.key;
    }
    return key;
  }

  function use<Result>(work: (masterKey: CryptoKey) => Promise<Result>): Promise<Result> {
    return gate.use(async () => {
      // Read inside the gate, not before it: the work gets the key as it is when it starts.
      const current = await get();
      if (!current) throw new Failure(MISSING_KEY_TEXT);
      return work(current);
    });
  }

  return { set, get, use, replace: gate.replace };
}
