/*
 * Runs the background module against the browser's real IndexedDB and localStorage, and makes
 * single database methods fail where a test needs it. Pictures are told apart by their size in
 * bytes, and each outcome is mostly checked twice: as shown now, and as read again from storage.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import {
  clearChatBackground,
  getChatBgState,
  initDeviceChatBg,
  updateChatBgSettings,
  uploadChatBackground,
} from './chatBackground';
import { picture } from './testing/picture';

/**
 * Reads the shown address back into bytes; 0 stands for no picture.
 */
async function shownSize(): Promise<number> {
  const { chatBgUrl } = getChatBgState();
  return chatBgUrl ? (await (await fetch(chatBgUrl)).blob()).size : 0;
}

/** What a new page would show. */
async function sizeAfterRestart(): Promise<number> {
  // Without `true` an earlier read would be reused and storage not asked again.
  await initDeviceChatBg(true);
  return shownSize();
}

/**
 * Replaces the method on the prototype, so every object store fails until `afterEach` restores it.
 * The clearing before the next test then meets a working database.
 */
function failDatabase(method: 'put' | 'delete') {
  vi.spyOn(IDBObjectStore.prototype, method).mockImplementation(() => {
    throw new DOMException('Disk full', 'QuotaExceededError');
  });
}

beforeEach(async () => {
  await clearChatBackground();
  localStorage.clear();
});
afterEach(() => vi.restoreAllMocks());

describe('the device chat background', () => {
  it('comes back after a restart, and goes for good', async () => {
    await uploadChatBackground(picture(100));
    expect(await shownSize()).toBe(100);
    expect(await sizeAfterRestart()).toBe(100);
    await clearChatBackground();
    expect(getChatBgState().chatBgUrl).toBe('');
    expect(await sizeAfterRestart()).toBe(0);
  });

  it('keeps a small picture without the database, before an older one in it', async () => {
    await uploadChatBackground(picture(100));
    failDatabase('put');
    await uploadChatBackground(picture(200));
    expect(await shownSize()).toBe(200);
    // The 100 bytes went into the database before it began to fail; the newer picture, kept
    // without it, must come first.
    expect(await sizeAfterRestart()).toBe(200);
  });

  it('a picture that cannot be kept is a failure, and the earlier one stays', async () => {
    await uploadChatBackground(picture(100));
    failDatabase('put');
    // Unlike the 200 bytes above, 4 MB find no other place when the database fails.
    await expect(uploadChatBackground(picture(4 * 1024 * 1024))).rejects.toThrow('Картинка не сохранилась');
    expect(await shownSize()).toBe(100);
    expect(await sizeAfterRestart()).toBe(100);
  });

  it.each([8, 45])('a picture cut off after %i bytes is a failure, and the earlier one stays', async (size) => {
    await uploadChatBackground(picture(100));
    const damaged = new File([picture(100).slice(0, size)], 'wall.png', { type: 'image/png' });
    // Both pieces still pass for an image, unlike plain text, which is refused with a different
    // message.
    await expect(uploadChatBackground(damaged)).rejects.toThrow('Не удалось открыть картинку');
    expect(await shownSize()).toBe(100);
    expect(await sizeAfterRestart()).toBe(100);
  });

  it('a removed picture that could not be deleted does not return', async () => {
    await uploadChatBackground(picture(100));
    failDatabase('delete');
    await clearChatBackground();
    expect(await sizeAfterRestart()).toBe(0);
  });

  it('the newer statement wins, whatever is still being written', async () => {
    // Not awaited, yet the upload has already made its statement and is first in line. The removal
    // is therefore the newer one: the upload finishes without being shown, and then its picture is
    // removed.
    const uploading = uploadChatBackground(picture(5 * 1024 * 1024));
    await clearChatBackground();
    await uploading;
    expect(getChatBgState().chatBgUrl).toBe('');
    expect(await sizeAfterRestart()).toBe(0);
  });

  it('a newer statement that fails leaves the field to the earlier one', async () => {
    const uploading = uploadChatBackground(picture(100));
    const text = new File(['hello'], 'note.png', { type: 'image/png' });
    // This file passes the first check and makes a newer statement, so the 100-byte picture is
    // stored but not shown. When the text is then refused, the stored picture is read and shown
    // after all.
    await expect(uploadChatBackground(text)).rejects.toThrow('Допустимы только изображения');
    await uploading;
    expect(await shownSize()).toBe(100);
  });

  it('options last, also past the picture', async () => {
    await uploadChatBackground(picture(100));
    await updateChatBgSettings({ dim: 'dark' });
    await updateChatBgSettings({ fit: 'repeat' });
    await clearChatBackground();
    // `beforeEach` clears the stored options, not those in memory: `blur` is `none` because no
    // test above changes it.
    expect(getChatBgState().settings).toEqual({ dim: 'dark', blur: 'none', fit: 'repeat' });
    expect(JSON.parse(localStorage.getItem('qel_device_chat_bg_settings') ?? '')).toEqual(getChatBgState().settings);
  });

  it('follows another page', async () => {
    await uploadChatBackground(picture(100));
    const shown = getChatBgState().chatBgUrl;
    localStorage.setItem('qel_device_chat_bg_settings', '{"blur":"strong"}');
    window.dispatchEvent(new StorageEvent('storage', { key: 'qel_device_chat_bg_settings' }));
    expect(getChatBgState().settings.blur).toBe('strong');

    // One millisecond ahead, so this removal is later than the upload even if both fall in the
    // same millisecond.
    localStorage.setItem('qel_device_chat_bg_meta', JSON.stringify({ hasImage: false, updatedAt: Date.now() + 1 }));
    window.dispatchEvent(new StorageEvent('storage', { key: 'qel_device_chat_bg_meta' }));
    // The event starts a new read of the storage, which takes time; the options above were there
    // at once.
    await expect.poll(() => getChatBgState().chatBgUrl).not.toBe(shown);
    expect(getChatBgState().chatBgUrl).toBe('');
  });
});
