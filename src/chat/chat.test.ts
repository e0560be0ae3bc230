import { expect, it } from 'vitest';
import { wide } from '../core/session/policy';
import { wideChat } from './policy';
import { openConversation } from './testing/testConversation';

it('follows the wide rules also under a changed copy of the wide policy', () => {
  const { chat } = openConversation({}, { policy: { ...wide, holdsTexts: false } });
  expect(chat.getPolicy()).toBe(wideChat);
});
