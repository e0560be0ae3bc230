import { createMemoryStorage } from '../../native/testing/memoryStorage';
import { createMemoryKeyStore } from '../keyStore';
import { assembleVault, type KeyVault } from '../vault';

/** A vault that lives as long as the object, for sessions outside a browser. */
export function createMemoryVault(): KeyVault {
  return assembleVault({ storage: createMemoryStorage(), keys: createMemoryKeyStore(), isLasting: true });
}
