import { Bookmark, Hash, type LucideIcon, Volume2 } from 'lucide-react';
import type { Room, RoomType } from '../../protocol/records';
import { Avatar } from '../widgets/avatar/Avatar';
import type { AvatarProps } from '../widgets/avatar/FramedAvatar';
import { Icon } from '../widgets/kit/Icon';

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
