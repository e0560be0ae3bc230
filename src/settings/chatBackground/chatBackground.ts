import { Failure } from '../../core/failure';
import {
  type ChatBgSettings,
  DEVICE_CHAT_BG_SETTINGS_KEY,
  normalizeChatBgSettings,
  readStoredSettings,
  writeStoredSettings,
} from './options';
import { readPictureFile, requireDecodable, validateChatBgFileMeta } from './pictureFile';
import { DEVICE_CHAT_BG_META_KEY, readPicture, removePicture, storePicture } from './pictureStore';

export const CHAT_BG_CHANGE_EVENT = 'qel-chat-bg-change';

export interface ChatBgState {
  /** Empty without a picture. */
  chatBgUrl: string;
  settings: ChatBgSettings;
}

let memoryState: ChatBgState = { chatBgUrl: '', settings: readStoredSettings() };

/** Created here for the picture now shown, so released here. */
let activeObjectUrl = '';

/** Numbers what people and other pages say about the picture; only the newest changes what is shown. */
let newest = 0;
/** The stored picture is not the one on the screen: nothing was read yet, or a newer statement was under way. */
let storedIsHidden = true;
let lastTurn: Promise<unknown> = Promise.resolve();
let hydration: Promise<void> | null = null;

export function getChatBgState(): ChatBgState {
  return memoryState;
}

/** Reads the device's background once; `force` reads again what another page may have changed. */
export async function initDeviceChatBg(force = false): Promise<ChatBgState> {
  if (!hydration) window.addEventListener('storage', followOtherPages);
  if (!hydration || force) {
    const statement = force ? ++newest : newest;
    hydration = inTurn(() => showStored(statement));
  }
  await hydration;
  return memoryState;
}

function followOtherPages({ key }: StorageEvent): void {
  const everything = key === null;
  if (everything || key === DEVICE_CHAT_BG_SETTINGS_KEY) publish(memoryState.chatBgUrl, readStoredSettings());
  if (everything || key === DEVICE_CHAT_BG_META_KEY) void initDeviceChatBg(true);
}

/** Sets the device's picture. When it can't be kept, this fails and the earlier one stays. */
export async function uploadChatBackground(file: File): Promise<{ chatBgUrl: string; chatBgSettings: ChatBgSettings }> {
  const complaint = validateChatBgFileMeta(file);
  if (complaint) throw new Failure(complaint);

  await inOrder(async (isNewest) => {
    const { blob, name } = await readPictureFile(file);
    await requireDecodable(blob);
    await storePicture({ blob, mime: blob.type, name, updatedAt: Date.now() });
    if (isNewest()) show(blob);
  });
  return { chatBgUrl: memoryState.chatBgUrl, chatBgSettings: memoryState.settings };
}

export async function clearChatBackground(): Promise<void> {
  await inOrder(async (isNewest) => {
    await removePicture(Date.now());
    if (isNewest()) show(null);
  });
}

/** Shown at once, also when it can't be stored. */
export async function updateChatBgSettings(change: Partial<ChatBgSettings>): Promise<ChatBgSettings> {
  const settings = normalizeChatBgSettings({ ...memoryState.settings, ...change });
  publish(memoryState.chatBgUrl, settings);
  writeStoredSettings(settings);
  return settings;
}

/** Statements reach the disk in the order they were made, however long each of them takes. */
async function inOrder(change: (isNewest: () => boolean) => Promise<void>): Promise<void> {
  const statement = ++newest;
  const isNewest = () => statement === newest;
  await inTurn(async () => {
    try {
      await change(isNewest);
      storedIsHidden = !isNewest();
    } catch (error) {
      if (storedIsHidden) await showStored(statement);
      throw error;
    }
  });
}

function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
  const turn = lastTurn.then(work);
  lastTurn = turn.catch(() => undefined);
  return turn;
}

async function showStored(statement: number): Promise<void> {
  const picture = await readPicture();
  storedIsHidden = statement !== newest;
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
