import { useEffect, useState } from 'react';
import {
  applyReadableFontAttribute,
  getReadableFontPreference,
  READABLE_FONT_CHANGE_EVENT,
  READABLE_FONT_STORAGE_KEY,
  setReadableFontPreference,
} from './readableFont';

/** Whether the device wants the plain font, followed also when another open page changes it, and how to switch. */
export function useReadableFont(): [readable: boolean, choose: (readable: unknown) => void] {
  const [readable, setReadable] = useState(getReadableFontPreference);

  useEffect(() => {
    const show = (choice: boolean) => {
      setReadable(choice);
      applyReadableFontAttribute(choice);
    };
    const followPage = (event: Event) => {
      const choice = (event as CustomEvent<unknown>).detail;
      if (typeof choice === 'boolean') show(choice);
    };
    // No key: the other page cleared the whole storage.
    const followOtherPages = ({ key }: StorageEvent) => {
      if (key === null || key === READABLE_FONT_STORAGE_KEY) show(getReadableFontPreference());
    };
    show(getReadableFontPreference());
    window.addEventListener(READABLE_FONT_CHANGE_EVENT, followPage);
    window.addEventListener('storage', followOtherPages);
    return () => {
      window.removeEventListener(READABLE_FONT_CHANGE_EVENT, followPage);
      window.removeEventListener('storage', followOtherPages);
    };
  }, []);

  const choose = (choice: unknown) => {
    setReadable(Boolean(choice));
    setReadableFontPreference(choice);
  };
  return [readable, choose];
}
