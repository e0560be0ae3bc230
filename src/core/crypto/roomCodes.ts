/*
 * Keeps the map of room secrets as one JSON text, sealed under the master key. Loading also picks
 * up the plain map of older clients and, once there is a key, seals both together and removes the
 * plain one.
 */
import { decryptString, encryptString } from '../../../protocol/crypto/texts';
import { readRecord, readText } from '../../../protocol/untrusted';
import type { TextStorage } from '../platform';
import { plainText, storedValue } from '../tools/storedValue';

/** Room secrets by room id. */
export type RoomCodeMap = Record<string, string>;

/** The room secrets on this device. */
export function createRoomCodeStore(storage: TextStorage) {
  const encrypted = storedValue({ storage, key: 'qel_room_codes_enc', form: plainText, otherwise: '' });
  /** Older clients left them in plain text. */
  const legacy = storedValue({ storage, key: 'qel_room_codes', form: plainText, otherwise: '' });

  async function loadEncryptedRoomCodes(masterKey: CryptoKey | null): Promise<RoomCodeMap> {
    // Without a master key the sealed text isn't even read, and the result starts as an empty map.
    const codes = parseRoomCodeMap(await decryptString(masterKey, masterKey && encrypted.load()));
    const plain = legacy.load();
    if (!plain) return codes;

    // Sealed codes come last and win: plain {a, b} and sealed {b} give the plain a and the sealed
    // b.
    const merged = { ...parseRoomCodeMap(plain), ...codes };
    await saveEncryptedRoomCodes(masterKey, merged);
    return merged;
  }

  async function saveEncryptedRoomCodes(masterKey: CryptoKey | null, codes: RoomCodeMap): Promise<void> {
    if (!masterKey) return;
    encrypted.save(await encryptString(masterKey, JSON.stringify(codes)));
    // Comes after sealing and saving: if encryption fails, the plain map is still there.
    legacy.remove();
  }

  function forgetRoomCodes(): void {
    encrypted.remove();
    legacy.remove();
  }

  return { loadEncryptedRoomCodes, saveEncryptedRoomCodes, forgetRoomCodes };
}

function parseRoomCodeMap(json: string): RoomCodeMap {
  const entries = Object.entries(readRecord(json) ?? {}).map(([roomId, code]) => [roomId, readText(code)] as const);
  // Entries without a room id or without a code are dropped.
  return Object.fromEntries(entries.filter(([roomId, code]) => roomId && code));
}
