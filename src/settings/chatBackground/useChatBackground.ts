/*
 * Connects React components to the chat background kept outside React. A window event tells the
 * hook to read the shared state again, while the busy flag and the error belong to each component
 * that calls it.
 */
import { useEffect, useState, useSyncExternalStore } from 'react';
import { failureText } from '../../core/failure';
import {
  CHAT_BG_CHANGE_EVENT,
  clearChatBackground,
  getChatBgState,
  initDeviceChatBg,
  updateChatBgSettings,
  uploadChatBackground,
} from './chatBackground';
import type { ChatBgSettings } from './options';

/**
 * Kept outside the hook so that its identity is stable; a new function on each render would make
 * React subscribe again each time.
 */
function subscribe(listener: () => void) {
  window.addEventListener(CHAT_BG_CHANGE_EVENT, listener);
  return () => window.removeEventListener(CHAT_BG_CHANGE_EVENT, listener);
}

/** The device's chat background and what a screen may do with it. */
export function useChatBackground() {
  const { chatBgUrl, settings } = useSyncExternalStore(subscribe, getChatBgState);
  const [uploading, setUploading] = useState(false);
  const [error, setError] = useState<string | null>(null);

  // The void matters: an effect may return only a cleanup function, not a promise.
  useEffect(() => void initDeviceChatBg(), []);

  /** Shows a failure and passes it on, so that the caller reports no success. */
  const work = async (change: () => Promise<unknown>, fallback: string) => {
    setError(null);
    // Also set while the background is being cleared, not just during an upload.
    setUploading(true);
    try {
      await change();
    } catch (failure) {
      setError(failureText(failure, fallback));
      throw failure;
    } finally {
      setUploading(false);
    }
  };

  return {
    chatBgUrl,
    settings,
    uploading,
    error,
    setError,
    uploadFile: (file: File) => work(() => uploadChatBackground(file), 'Не удалось загрузить фон чата'),
    clearBg: () => work(clearChatBackground, 'Не удалось сбросить фон чата'),
    // Unlike uploadFile and clearBg, this resolves even after a failure, so the caller learns of
    // it only through error.
    setSettings: async (change: Partial<ChatBgSettings>) => {
      setError(null);
      try {
        await updateChatBgSettings(change);
      } catch (failure) {
        setError(failureText(failure, 'Не удалось сохранить настройки фона'));
      }
    },
  };
}
