/*
 * Checks which fields a query is matched against, ignoring case.
 */
import { expect, it } from 'vitest';
import type { Room } from '../../protocol/records';
import { findListedRooms } from './findRooms';

// A lone "@" leaves no username to look for, so it matches only the text that contains it. The
// club is found by `name`, its `displayName` being empty.
it.each([
  ['АННА', ['dm']],
  ['@ann_m', ['dm']],
  ['@', ['mail']],
  ['книж', ['club']],
  ['ничего', []],
])('"%s" finds the chats %j', (query, ids) => {
  const rooms = [
    { id: 'dm', displayName: 'Анна Морозова', dmPeer: { username: 'ann_m' } },
    { id: 'club', name: 'Книжный клуб', displayName: '', lastMessage: null },
    { id: 'mail', displayName: 'Почта', lastMessage: { text: 'Пишите на a@b.example' } },
  ] as Room[];
  expect(findListedRooms(rooms, query).map(({ id }) => id)).toEqual(ids);
});
