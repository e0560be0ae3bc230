/** In UTF-16 code units. */
export const MAX_STATUS_LENGTH = 100;

/** An emoji that doesn't fit changes nothing: a cut would leave half of it, or take away what was written. */
export function appendEmoji(status: string, emoji: string): string {
  const joined = status ? `${status} ${emoji}` : emoji;
  return joined.length <= MAX_STATUS_LENGTH ? joined : status;
}
