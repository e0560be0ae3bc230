import { expect, it } from 'vitest';
import type { Friendship, User } from '../../protocol/records';
import { completeUser, type KnownUser } from './completeUser';

const anna: KnownUser = { id: 'anna', username: 'anna', displayName: 'Анна' };
const friend = { ...anna, avatarUrl: '/friend.png', bannerUrl: '/banner.png', online: true } as User;
const people = { friends: [{ user: friend } as Friendship], incoming: [], outgoing: [], rooms: [] };

it.each<[what: string, given: Partial<User>, shown: Partial<User>]>([
  ['gaps are filled', { avatarUrl: '' }, { avatarUrl: '/friend.png', online: true }],
  ['newer fields stay', { displayName: 'Аня', online: false }, { displayName: 'Аня', online: false }],
  ['a removed banner stays removed', { bannerUrl: '' }, { bannerUrl: '' }],
])('%s', (_, given, shown) => {
  expect(completeUser({ ...anna, ...given }, people)).toMatchObject(shown);
});

it('a stranger is shown as given', () => {
  expect(completeUser({ ...anna, id: 'stranger' }, people)).toEqual({ ...anna, id: 'stranger' });
});
