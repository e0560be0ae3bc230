/*
 * Tests which edits of a profile draft are sent and which drafts are refused.
 */
import { expect, it } from 'vitest';
import type { OwnUser } from '../../protocol/records';
import { checkDraft, findChanges } from './profileDraft';

const user = { displayName: 'Анна', username: 'anna', statusText: '' } as OwnUser;
/**
 * Equals the user once the spaces and the "@" are removed, so the case without edits expects no
 * changes although the raw texts differ.
 */
const draft = { displayName: ' Анна ', username: '@anna', statusText: '' };

it.each([
  [{}, {}],
  [{ statusText: ' в пути ' }, { statusText: 'в пути' }],
  [
    { displayName: 'Аня', username: ' @anya' },
    { displayName: 'Аня', username: 'anya' },
  ],
])('of %j only the changes %j are sent', (edited, changes) => {
  expect(findChanges({ ...draft, ...edited }, user)).toEqual(changes);
});

it.each([
  [{ displayName: '  ' }, 'Ник не может быть пустым'],
  [{ username: '@a' }, 'Username должен содержать минимум 2 символа'],
  [{}, null],
])('%j is answered with "%s"', (edited, mistake) => {
  expect(checkDraft({ ...draft, ...edited })).toBe(mistake);
});
