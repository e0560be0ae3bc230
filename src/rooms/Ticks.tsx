import { Check, CheckCheck } from 'lucide-react';
import type { Room } from '../../protocol/records';
import { Sign } from '../widgets/kit/Sign';

/** Whether the room's last message was read, if it is the user's own. */
export function Ticks({ room: { lastMessage }, meId }: { room: Room; meId: string }) {
  if (lastMessage?.senderId !== meId) return null;
  return lastMessage.isRead ? <Sign text="✓✓ " icon={CheckCheck} tone="accent" /> : <Sign text="✓ " icon={Check} />;
}
