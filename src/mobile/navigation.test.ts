import { expect, it } from 'vitest';
import { atStart, type KnownUser, type Navigation, navigate, type Step } from './navigation';

const anna: KnownUser = { id: 'anna', username: 'anna', displayName: 'Анна' };
const inRoom: Navigation = { ...atStart, activeTab: 'friends', openRoomId: 'listed' };
const isListed = (roomId: string) => roomId.startsWith('listed');

it.each<[what: string, from: Navigation, step: Step, leadsTo: Partial<Navigation>]>([
  [
    'another chat replaces what lay above the first one',
    { ...inRoom, roomDetailsShown: true, profileUser: anna, pendingRoomId: 'late' },
    { kind: 'openRoom', roomId: 'listed 2' },
    { openRoomId: 'listed 2', roomDetailsShown: false, profileUser: null, pendingRoomId: null },
  ],
  ['an unknown chat is waited for', inRoom, { kind: 'openRoom', roomId: 'late' }, { pendingRoomId: 'late' }],
  ['other chats may come meanwhile', { ...inRoom, pendingRoomId: 'late' }, { kind: 'roomsChanged' }, {}],
  [
    'it opens once it is listed',
    { ...inRoom, pendingRoomId: 'listed 2' },
    { kind: 'roomsChanged' },
    { openRoomId: 'listed 2', pendingRoomId: null },
  ],
  [
    'a chat that is gone closes with its details',
    { ...inRoom, openRoomId: 'gone', roomDetailsShown: true },
    { kind: 'roomsChanged' },
    { openRoomId: null, roomDetailsShown: false },
  ],
  ['no chat, no details', atStart, { kind: 'showDetails' }, {}],
  [
    'the details make room for a card',
    { ...inRoom, roomDetailsShown: true },
    { kind: 'showUser', user: anna },
    { roomDetailsShown: false, profileUser: anna },
  ],
  [
    'what the server knows completes the card',
    { ...inRoom, profileUser: anna },
    { kind: 'userLoaded', user: { ...anna, statusText: 'На связи' } },
    { profileUser: { ...anna, statusText: 'На связи' } },
  ],
  ['but not that of somebody else', inRoom, { kind: 'userLoaded', user: anna }, {}],
  [
    'whoever signs out leaves only the tab',
    { ...inRoom, profileUser: anna, pendingRoomId: 'late' },
    { kind: 'signedOut' },
    { openRoomId: null, profileUser: null, pendingRoomId: null },
  ],
])('%s', (_, from, step, leadsTo) => {
  expect(navigate(from, step, isListed)).toEqual({ ...from, ...leadsTo });
});

it('back closes one thing at a time, and then leaves', () => {
  let state: Navigation = { ...inRoom, roomDetailsShown: true, profileUser: anna };
  const shown: unknown[] = [];
  for (;;) {
    const next = navigate(state, { kind: 'back' }, isListed);
    if (next === state) break;
    state = next;
    shown.push([state.activeTab, state.openRoomId, state.roomDetailsShown, state.profileUser]);
  }
  expect(shown).toEqual([
    ['friends', 'listed', true, null],
    ['friends', 'listed', false, null],
    ['friends', null, false, null],
    ['chats', null, false, null],
  ]);
});
