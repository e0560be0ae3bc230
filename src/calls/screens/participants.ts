/*
 * Turns a participant of a call into what the screens need: a name, a bot's state in words, or a
 * user record.
 */
import type { VoiceParticipant } from '../../../protocol/calls';
import type { KnownUser } from '../../people/completeUser';

export function nameOf({ displayName, username }: VoiceParticipant): string {
  return displayName || username;
}

/**
 * Any status but these two, a missing one included, reads as listening.
 */
export function describeBot({ botStatus }: VoiceParticipant): string {
  if (botStatus === 'speaking') return 'Говорит...';
  return botStatus === 'thinking' ? 'Думает...' : 'Слушает';
}

/** Enough of a user record to open the participant's profile. */
export function userOf(participant: VoiceParticipant): KnownUser {
  const { userId, username, displayName, avatarUrl, avatarOriginalUrl, frameId } = participant;
  // Without a `frameId` the spread adds nothing, so the record has no `profileStyle` key at all.
  return {
    id: userId,
    username,
    displayName,
    avatarUrl,
    avatarOriginalUrl,
    online: true,
    ...(frameId && { profileStyle: { frameId } }),
  };
}
