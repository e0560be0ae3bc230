/*
 * Feeds the reader of stored options with damaged values: each unknown or missing field gets its
 * default, and foreign keys are dropped.
 */
import { expect, it } from 'vitest';
import { DEFAULT_CHAT_BG_SETTINGS, normalizeChatBgSettings } from './options';

// `toString` exists on every plain object, so a lookup by key would find it; a search in a list
// doesn't.
it.each([
  [
    { dim: 'ultra', blur: 'soft' },
    { dim: 'medium', blur: 'soft', fit: 'cover' },
  ],
  [
    { dim: 'none', blur: 'strong', fit: 'repeat', other: 1 },
    { dim: 'none', blur: 'strong', fit: 'repeat' },
  ],
  [{ dim: 'toString', blur: ['soft'], fit: 3 }, DEFAULT_CHAT_BG_SETTINGS],
  [null, DEFAULT_CHAT_BG_SETTINGS],
  [['dark'], DEFAULT_CHAT_BG_SETTINGS],
  ['dark', DEFAULT_CHAT_BG_SETTINGS],
])('%j is read as %j', (stored, settings) => expect(normalizeChatBgSettings(stored)).toEqual(settings));
