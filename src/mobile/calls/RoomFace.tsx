import { Volume2 } from 'lucide-react';
import type { Room } from '../../../protocol/records';
import { Avatar } from '../../widgets/avatar/Avatar';
import { Icon } from '../../widgets/kit/Icon';

/** A room as a place to talk: its picture, else a loudspeaker. */
export function RoomFace({ room, size, glow }: { room: Room; size: number; glow?: boolean }) {
  return <Avatar {...faceOf(room)} size={size} glow={glow} />;
}

export function faceOf({ displayAvatar, displayName }: Room) {
  return { url: displayAvatar, name: displayName, icon: <Icon of={Volume2} /> };
}
