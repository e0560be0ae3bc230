import type { Room } from '../../protocol/records';
import { ReadMark } from '../widgets/kit/ReadMark';

/** Whether the room's last message was read, if it is the user's own. */
export function Ticks({ room: { lastMessage }, meId }: { room: Room; meId: string }) {
  if (lastMessage?.senderId !== meId) return null;
  return <ReadMark isRead={lastMessage.isRead} tone="accent" gap=" " />;
}
