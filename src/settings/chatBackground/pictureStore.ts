import { type DBSchema, openDB } from 'idb';
import { Failure } from '../../core/failure';
import { browserStorage } from '../../core/native/storage';
import { json, plainText, storedValue } from '../../core/tools/storedValue';

const IDB_NAME = 'qel_device_appearance_db';
const IDB_VERSION = 1;
const IDB_STORE = 'chat_bg';
const IDB_KEY = 'current';

export const DEVICE_CHAT_BG_META_KEY = 'qel_device_chat_bg_meta';
const DEVICE_CHAT_BG_FALLBACK_KEY = 'qel_device_chat_bg_fallback_dataurl';
const DEVICE_CHAT_BG_FALLBACK_MAX_BYTES = 3 * 1024 * 1024;

export interface StoredChatBackground {
  blob: Blob;
  mime: string;
  name: string;
  updatedAt: number;
}

/**
 * What the device decided last. Its change tells other open pages to look again, and it outvotes an older
 * picture that could neither be replaced nor removed.
 */
export interface ChatBgMeta {
  hasImage: boolean;
  updatedAt: number;
  mime?: string;
}

const storedDecision = storedValue<ChatBgMeta | null>({
  storage: browserStorage,
  key: DEVICE_CHAT_BG_META_KEY,
  form: json((stored) => {
    const meta = stored as ChatBgMeta | null;
    return typeof meta?.updatedAt === 'number' ? meta : null;
  }),
  otherwise: null,
});

/** A small picture as a data URL, for when the database refuses it. */
const storedFallback = storedValue({
  storage: browserStorage,
  key: DEVICE_CHAT_BG_FALLBACK_KEY,
  form: plainText,
  otherwise: '',
});

interface AppearanceDb extends DBSchema {
  [IDB_STORE]: { key: string; value: StoredChatBackground };
}

function openAppearanceDb() {
  return openDB<AppearanceDb>(IDB_NAME, IDB_VERSION, {
    upgrade(db) {
      if (!db.objectStoreNames.contains(IDB_STORE)) db.createObjectStore(IDB_STORE);
    },
  });
}

async function idbReadChatBg(): Promise<StoredChatBackground | null> {
  const db = await openAppearanceDb();
  try {
    const record = await db.get(IDB_STORE, IDB_KEY);
    return record && record.blob?.size > 0 ? record : null;
  } finally {
    db.close();
  }
}

/** Null removes. Done when it has reached the disk. */
async function idbWriteChatBg(record: StoredChatBackground | null): Promise<void> {
  const db = await openAppearanceDb();
  try {
    const change = db.transaction(IDB_STORE, 'readwrite');
    await Promise.all([record ? change.store.put(record, IDB_KEY) : change.store.delete(IDB_KEY), change.done]);
  } finally {
    db.close();
  }
}

/** The picture to show: bytes, a data URL from the small store, or nothing. */
export async function readPicture(): Promise<Blob | string | null> {
  const record = await idbReadChatBg().catch(() => null);
  return choosePicture(record, storedFallback.load(), storedDecision.load());
}

export function choosePicture(
  record: StoredChatBackground | null,
  fallback: string | null,
  decision: ChatBgMeta | null,
): Blob | string | null {
  // A removal in the same millisecond came after the picture.
  const sameTimeWins = decision?.hasImage === false ? 1 : 0;
  const outvoted = record && decision && decision.updatedAt + sameTimeWins > record.updatedAt;
  if (record && !outvoted) {
    const { blob, mime } = record;
    return mime && mime !== blob.type ? blob.slice(0, blob.size, mime) : blob;
  }
  if (decision?.hasImage === false) return null;
  return fallback?.startsWith('data:image/') ? fallback : null;
}

/** Fails when the picture would be gone after a restart; then the earlier one is still there. */
export async function storePicture(picture: StoredChatBackground): Promise<void> {
  const decision = { hasImage: true, updatedAt: picture.updatedAt, mime: picture.mime };
  try {
    await idbWriteChatBg(picture);
  } catch {
    return storeSmallPicture(picture, decision);
  }
  storedFallback.remove();
  storedDecision.save(decision);
}

async function storeSmallPicture({ blob }: StoredChatBackground, decision: ChatBgMeta): Promise<void> {
  const earlier = storedFallback.load();
  const isSmall = blob.size <= DEVICE_CHAT_BG_FALLBACK_MAX_BYTES;
  if (isSmall && storedFallback.save(await blobToDataUrl(blob)) && storedDecision.save(decision)) return;
  if (earlier) storedFallback.save(earlier);
  else storedFallback.remove();
  throw new Failure('Картинка не сохранилась: на устройстве не хватает места или браузер не разрешает хранить файлы');
}

/** Fails when the picture would be back after a restart. */
export async function removePicture(updatedAt: number): Promise<void> {
  const removed = await idbWriteChatBg(null).then(
    () => true,
    () => false,
  );
  storedFallback.remove();
  const isDecided = storedDecision.save({ hasImage: false, updatedAt });
  if (!removed && !isDecided) throw new Failure('Не удалось сбросить фон чата');
}

function blobToDataUrl(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(blob);
  });
}
