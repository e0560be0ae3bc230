import { Failure } from '../../core/failure';
import { createLatest, type Turn } from '../../core/tools/latest';
import { createMutex } from '../../core/tools/mutex';
import {
  type ChatBgSettings,
  DEVICE_CHAT_BG_SETTINGS_KEY,
  normalizeChatBgSettings,
  storedChatBgSettings,
} from './options';
import { readPictureFile, requireDecodable, validateChatBgFileMeta } from './pictureFile';
import { DEVICE_CHAT_BG_META_KEY, readPicture, removePicture, storePicture } from './pictureStore';

export const CHAT_BG_CHANGE_EVENT = 'qel-chat-bg-change';

export interface ChatBgState {
  /** Empty without a picture. */
  chatBgUrl: string;
  settings: ChatBgSettings;
}

let memoryState: ChatBgState = { chatBgUrl: '', settings: storedChatBgSettings.load() };

/** Created here for the picture now shown, so released here. */
let activeObjectUrl = '';

/** What people and other pages say about the picture; only the latest changes what is shown. */
const statements = createLatest();
/** The stored picture is not the one on the screen: nothing was read yet, or a newer statement was under way. */
let storedIsHidden = true;
const inTurn = createMutex();
let hydration: Promise<void> | null = null;

export function getChatBgState(): ChatBgState {
  return memoryState;
}

/** Reads the device's background once; `force` reads again what another page may have changed. */
export async function initDeviceChatBg(force = false): Promise<ChatBgState> {
  if (!hydration) window.addEventListener('storage', followOtherPages);
  if (!hydration || force) {
    const statement = force ? statements.begin() : statements.join();
    hydration = inTurn(() => showStored(statement));
  }
  await hydration;
  return memoryState;
}

function followOtherPages({ key }: StorageEvent): void {
  const everything = key === null;
  if (everything || key === DEVICE_CHAT_BG_SETTINGS_KEY) publish(memoryState.chatBgUrl, storedChatBgSettings.load());
  if (everything || key === DEVICE_CHAT_BG_META_KEY) void initDeviceChatBg(true);
}

/** Sets the device's picture. When it can't be kept, this fails and the earlier one stays. */
export async function uploadChatBackground(file: File): Promise<{ chatBgUrl: string; chatBgSettings: ChatBgSettings }> {
  const complaint = validateChatBgFileMeta(file);
  if (complaint) throw new Failure(complaint);

  await inOrder(async (isLatest) => {
    const { blob, name } = await readPictureFile(file);
    await requireDecodable(blob);
    const { fitForUpload } = await import('../../widgets/photo/fitForUpload');
    const picture = await fitForUpload(new File([blob], name, { type: blob.type }));
    await storePicture({ blob: picture, mime: picture.type, name, updatedAt: Date.now() });
    if (isLatest()) show(picture);
  });
  return { chatBgUrl: memoryState.chatBgUrl, chatBgSettings: memoryState.settings };
}

export async function clearChatBackground(): Promise<void> {
  await inOrder(async (isLatest) => {
    await removePicture(Date.now());
    if (isLatest()) show(null);
  });
}

/** Shown at once, also when it can't be stored. */
export async function updateChatBgSettings(change: Partial<ChatBgSettings>): Promise<ChatBgSettings> {
  const settings = normalizeChatBgSettings({ ...memoryState.settings, ...change });
  publish(memoryState.chatBgUrl, settings);
  if (!storedChatBgSettings.save(settings)) throw new Failure('Не удалось сохранить настройки фона');
  return settings;
}

/** Statements reach the disk in the order they were made, however long each of them takes. */
async function inOrder(change: (isLatest: () => boolean) => Promise<void>): Promise<void> {
  const statement = statements.begin();
  await inTurn(async () => {
    try {
      await change(statement.isLatest);
      storedIsHidden = !statement.isLatest();
    } catch (error) {
      if (storedIsHidden) await showStored(statement);
      throw error;
    }
  });
}

async function showStored(statement: Turn): Promise<void> {
  const picture = await readPicture();
  storedIsHidden = !statement.isLatest();
  if (!storedIsHidden) show(picture);
}

function show(picture: Blob | string | null): void {
  const previous = activeObjectUrl;
  activeObjectUrl = picture instanceof Blob ? URL.createObjectURL(picture) : '';
  publish(activeObjectUrl || (picture as string | null) || '', memoryState.settings);
  // Screens need a moment to let go of it.
  if (previous) setTimeout(() => URL.revokeObjectURL(previous), 250);
}

function publish(chatBgUrl: string, settings: ChatBgSettings): void {
  memoryState = { chatBgUrl, settings };
  window.dispatchEvent(new CustomEvent(CHAT_BG_CHANGE_EVENT, { detail: memoryState }));
}
