import { type AvatarProps, FramedAvatar } from './FramedAvatar';

/** An avatar that is only looked at. */
export function Avatar({ url, name, size, frameId, online, glow, speaking, icon }: AvatarProps) {
  return <FramedAvatar {...{ url, name, size, frameId, online, glow, speaking, icon }} />;
}
