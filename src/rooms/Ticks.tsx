import { Check, CheckCheck } from 'lucide-react';
import type { Room } from '../../protocol/records';
import { EmojiIcon } from '../widgets/kit/EmojiIcon';

/** Whether the room's last message was read, if it is the user's own. */
export function Ticks({ room: { lastMessage }, meId }: { room: Room; meId: string }) {
  if (lastMessage?.senderId !== meId) return null;
  return lastMessage.isRead ? (
    <EmojiIcon text="✓✓ " icon={CheckCheck} tone="accent" />
  ) : (
    <EmojiIcon text="✓ " icon={Check} />
  );
}
