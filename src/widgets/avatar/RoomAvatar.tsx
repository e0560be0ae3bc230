import { Bookmark, Hash, type LucideIcon, Volume2 } from 'lucide-react';
import type { Room, RoomType } from '../../../protocol/records';
import { Icon } from '../kit/Icon';
import { Avatar } from './Avatar';
import type { AvatarProps } from './FramedAvatar';

const ICONS: Partial<Record<RoomType, LucideIcon>> = { voice: Volume2, saved: Bookmark, text: Hash };

/** A room without a picture shows what kind it is; a direct chat shows the other person. */
export function avatarOfRoom({ type, displayAvatar, displayName, dmPeer, online }: Room): AvatarProps {
  const sign = ICONS[type];
  return {
    url: displayAvatar,
    name: displayName,
    frameId: dmPeer?.profileStyle.frameId,
    online: type === 'dm' && online,
    icon: sign && <Icon of={sign} />,
  };
}

export function RoomAvatar({ room, size }: { room: Room; size: number }) {
  return <Avatar {...avatarOfRoom(room)} size={size} />;
}
