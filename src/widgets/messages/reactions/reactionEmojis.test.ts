/*
 * Runs each list of emojis through isEmoji and compares the rejected ones with an empty list, so a
 * failure names the emojis at fault.
 */
import { expect, it } from 'vitest';
import { isEmoji } from '../../../../protocol/message';
import { POPULAR_EMOJIS, RUEMOJI_CATEGORIES } from '../../emoji/emojis';
import { EXTENDED_REACTION_EMOJIS } from './reactionEmojis';

it.each([
  { id: 'reactions', emojis: EXTENDED_REACTION_EMOJIS },
  { id: 'popular', emojis: POPULAR_EMOJIS },
  ...RUEMOJI_CATEGORIES,
])('whatever people can choose here may be a reaction: $id', ({ emojis }) => {
  expect(emojis.filter((emoji) => !isEmoji(emoji))).toEqual([]);
});
