/*
 * Shows a warning while at least one bot of the room is enabled, and nothing otherwise: a paused
 * bot doesn't count, and neither does a list that is still empty.
 */
import { useStore } from 'zustand';
import { useRoomBots } from './useRoomBots';
import { Warning } from './Warning';

/** Tells the members that the server reads this room. */
export function RoomBotNotice({ roomId, className }: { roomId: string; className?: string }) {
  const isRead = useStore(useRoomBots(roomId).store, ({ bots }) => bots.some(({ enabled }) => enabled));
  if (!isRead) return null;
  return (
    <Warning className={className} data-qel-ai-bot-e2ee-notice="true">
      ИИ-бот активен: сообщения в этой комнате расшифровываются на сервере для ответа ИИ и не являются строго E2EE.
    </Warning>
  );
}
