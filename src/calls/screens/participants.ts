import type { VoiceParticipant } from '../../../protocol/calls';

export function nameOf({ displayName, username }: VoiceParticipant): string {
  return displayName || username;
}

/** What somebody does in a call: the first that applies. */
export function describeInCall({ deafened, muted, speaking }: VoiceParticipant, speakingText: string): string {
  if (deafened) return 'Звук выкл';
  if (muted) return 'Микрофон выкл';
  return speaking ? speakingText : 'В эфире';
}
