/** Offered at once. The heart carries the sign that makes it red; reactions are compared as exact texts. */
export const QUICK_REACTION_EMOJIS = ['❤️', '🔥', '😂', '👍', '😮', '😢', '🙏', '🎉'] as const;

export const EXTENDED_REACTION_EMOJIS: readonly string[] = [
  ...QUICK_REACTION_EMOJIS,
  ...['😍', '🥰', '😎', '🤩', '👏', '💯', '✨', '⚡'],
  ...['🤯', '😱', '🤔', '🫡', '🤝', '💪', '👀', '💀'],
  ...['🤡', '😈', '👻', '🚀', '🌟', '💎', '🎵', '🏆'],
  ...['👎', '😡', '💔', '🫶', '🥹', '😴', '🍿', '☕'],
];
