import { decryptString, encryptString } from '../../../protocol/crypto/texts';
import { readRecord, readText } from '../../../protocol/untrusted';
import type { QuietStorage } from './quietStorage';

/** Room secrets by room id. */
export type RoomCodeMap = Record<string, string>;

const ENC_ROOM_CODES_STORAGE = 'qel_room_codes_enc';
/** Older clients left them in plain text. */
const LEGACY_ROOM_CODES_STORAGE = 'qel_room_codes';

export async function loadEncryptedRoomCodes(storage: QuietStorage, masterKey: CryptoKey | null): Promise<RoomCodeMap> {
  const sealed = masterKey ? storage.getItem(ENC_ROOM_CODES_STORAGE) : null;
  const codes = parseRoomCodeMap(await decryptString(masterKey, sealed));
  const plain = storage.getItem(LEGACY_ROOM_CODES_STORAGE);
  if (plain === null) return codes;

  const merged = { ...parseRoomCodeMap(plain), ...codes };
  await saveEncryptedRoomCodes(storage, masterKey, merged);
  return merged;
}

export async function saveEncryptedRoomCodes(
  storage: QuietStorage,
  masterKey: CryptoKey | null,
  codes: RoomCodeMap,
): Promise<void> {
  if (!masterKey) return;
  storage.setItem(ENC_ROOM_CODES_STORAGE, await encryptString(masterKey, JSON.stringify(codes)));
  storage.removeItem(LEGACY_ROOM_CODES_STORAGE);
}

export function forgetRoomCodes(storage: QuietStorage): void {
  storage.removeItem(ENC_ROOM_CODES_STORAGE);
  storage.removeItem(LEGACY_ROOM_CODES_STORAGE);
}

function parseRoomCodeMap(json: string): RoomCodeMap {
  const entries = Object.entries(readRecord(json) ?? {}).map(([roomId, code]) => [roomId, readText(code)] as const);
  return Object.fromEntries(entries.filter(([roomId, code]) => roomId && code));
}
