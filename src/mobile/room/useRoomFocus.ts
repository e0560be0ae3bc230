import { useEffect, useRef } from 'react';

/**
 * A chat and the list replace each other, and the focus would vanish with either. This moves it into the chat, and
 * back to the chat's row afterwards. The screen takes it, not the composer: that would bring up a phone's keyboard.
 */
export function useRoomFocus(roomId: string) {
  const screen = useRef<HTMLElement>(null);

  useEffect(() => {
    if (!document.activeElement?.closest('[aria-modal]')) screen.current?.focus({ preventScroll: true });
    return () => {
      if (document.activeElement !== document.body) return;
      const row = document.querySelector<HTMLElement>(`[data-qel-room-row="${CSS.escape(roomId)}"]`);
      // The chat may be gone, or have been opened from another tab.
      (row ?? document.querySelector<HTMLElement>('nav [aria-current]'))?.focus({ preventScroll: true });
    };
  }, [roomId]);

  return screen;
}
