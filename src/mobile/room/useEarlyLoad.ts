import { useEffect } from 'react';
import { useChat } from '../../chat/ui/useChat';
import { useFrame } from '../frame';

/** Enters a chat at the tap, so that the server answers while the screen is being rendered. */
export function useEarlyLoad(): void {
  const chat = useChat();
  const { navigation } = useFrame();

  useEffect(
    () =>
      navigation.subscribe(({ openRoomId }, before) => {
        if (!openRoomId || openRoomId === before.openRoomId) return;
        const leave = chat.enter(openRoomId);
        // By the next task the screen has entered the chat itself.
        setTimeout(leave);
      }),
    [chat, navigation],
  );
}
