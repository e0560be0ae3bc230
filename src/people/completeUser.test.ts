/*
 * Checks how a partial user record is merged with what the friend lists and direct chats know.
 * Most cases lay a few fields over `anna` and compare only the fields that matter.
 */
import { expect, it } from 'vitest';
import type { Friendship, Room, User } from '../../protocol/records';
import { completeUser, type KnownUser } from './completeUser';

const anna: KnownUser = { id: 'anna', username: 'anna', displayName: 'Анна' };
const friend = {
  ...anna,
  avatarUrl: '/friend.png',
  bannerUrl: '/banner.png',
  online: true,
  profileStyle: { bgId: 'sea' },
} as User;
const people = { friends: [{ user: friend } as Friendship], incoming: [], outgoing: [], rooms: [] };

// A given style with no field but `frameId` is laid over the known one, so 'ice' joins 'sea'
// instead of replacing it.
it.each<[what: string, given: Partial<User>, shown: Partial<User>]>([
  ['gaps are filled', { avatarUrl: '' }, { avatarUrl: '/friend.png', online: true }],
  ['newer fields stay', { displayName: 'Аня' }, { displayName: 'Аня' }],
  ['a friend is followed as they come and go', { online: false }, { online: true }],
  [
    'a frame alone hides no style',
    { profileStyle: { frameId: 'ice' } },
    { profileStyle: { bgId: 'sea', frameId: 'ice' } },
  ],
  ['a removed banner stays removed', { bannerUrl: '' }, { bannerUrl: '' }],
])('%s', (_, given, shown) => {
  expect(completeUser({ ...anna, ...given }, people)).toMatchObject(shown);
});

it('a partner of a chat is followed too, and nobody who has only asked for friendship', () => {
  // The same record now sits in `incoming`, which may fill gaps but gives no presence: its
  // `online: true` must not show.
  const asking = { ...people, friends: [], incoming: people.friends };
  const partner = { ...friend, online: false, lastSeen: 5 };
  expect(completeUser({ ...anna, online: false }, asking)).toMatchObject({ online: false });
  expect(completeUser({ ...anna, online: true }, { ...asking, rooms: [{ dmPeer: partner } as Room] })).toMatchObject({
    online: false,
    lastSeen: 5,
  });
});

it('a stranger is shown as given', () => {
  // `toEqual` would fail on any extra defined field, unlike the partial matches above.
  expect(completeUser({ ...anna, id: 'stranger' }, people)).toEqual({ ...anna, id: 'stranger' });
});
