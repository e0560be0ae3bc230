import type { Message } from '../../protocol/records';
import type { KnownUser } from '../people/completeUser';

/** What a message tells of its sender: enough to show a profile until the whole record has loaded. */
export function senderOf(message: Message): KnownUser {
  return {
    id: message.senderId,
    username: message.senderUsername,
    displayName: message.senderDisplayName,
    avatarUrl: message.senderAvatar,
    avatarOriginalUrl: message.senderAvatarOriginal,
    isDev: message.senderIsDev,
    isBot: message.senderIsBot,
  };
}
