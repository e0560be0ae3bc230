/*
 * Checks the navigation reducer and the rule for the call view with tables of cases. A row of the
 * first table lists steps, which are folded through `navigate` from `atStart`, and the fields
 * expected at the end. The second table combines room type, expanded chat and current call for
 * `showsCallView`.
 */
import { expect, it } from 'vitest';
import type { KnownUser } from '../people/completeUser';
import { atStart, type Navigation, navigate, type Step, showsCallView } from './navigation';

/**
 * Leaves room 'a' open with its call view expanded and the drawer out. 'expandCall' opens the room
 * by itself; the drawer has to come second, because 'openDrawer' keeps it shut while no room is
 * open.
 */
const inCall: Step[] = [{ kind: 'expandCall', roomId: 'a' }, { kind: 'openDrawer' }];
/**
 * Opening the mini-app closes room 'a' and stores it in `returnRoomId`. A second 'openMiniApp'
 * finds no open room and keeps the stored 'a'.
 */
const inStudio: Step[] = [...inCall, { kind: 'openMiniApp', app: 'stickers' }];
/**
 * The cast lets a case give just an id and a name in place of a complete user.
 */
const user = (id: string, displayName = '') => ({ id, displayName }) as KnownUser;

// The row that expects all of `atStart` shows that an 'openDrawer' after 'closeRoom' has no
// effect. In the last row the ids differ, so the loaded 'anna' is dropped and 'boris' stays.
it.each<[string, Step[], Partial<Navigation>]>([
  [
    'another room starts without the call view and the drawer',
    [...inCall, { kind: 'openRoom', roomId: 'b' }],
    { openRoomId: 'b', expandedCallRoomId: null, drawerOpen: false },
  ],
  [
    'going back to the list keeps the room',
    [...inCall, { kind: 'closePane' }],
    { openRoomId: 'a', paneOpen: false, expandedCallRoomId: 'a' },
  ],
  [
    'the same room comes back as it was',
    [...inCall, { kind: 'closePane' }, { kind: 'openRoom', roomId: 'a' }],
    { paneOpen: true, expandedCallRoomId: 'a' },
  ],
  ['a closed room leaves nothing behind', [...inCall, { kind: 'closeRoom' }, { kind: 'openDrawer' }], atStart],
  [
    'the end of its call closes the call view',
    [...inCall, { kind: 'callEnded', roomId: 'a' }],
    { expandedCallRoomId: null },
  ],
  [
    'the end of the previous call does not',
    [...inCall, { kind: 'callEnded', roomId: 'b' }],
    { expandedCallRoomId: 'a' },
  ],
  [
    'opening a room keeps the filter unless it names one',
    [
      { kind: 'setFilter', filter: 'dm' },
      { kind: 'showSection', section: 'friends' },
      { kind: 'openRoom', roomId: 'a', section: 'chats' },
    ],
    { filter: 'dm', section: 'chats' },
  ],
  ['a mini-app takes the place of the room', inStudio, { section: 'apps', openRoomId: null, paneOpen: true }],
  [
    'the way back leads to that room',
    [...inStudio, { kind: 'openMiniApp', app: 'stickers' }, { kind: 'backFromMiniApp' }],
    { section: 'chats', openRoomId: 'a', miniApp: null, returnRoomId: null, paneOpen: true },
  ],
  [
    'or to the hub when the room is gone',
    [...inStudio, { kind: 'forgetReturnRoom' }, { kind: 'backFromMiniApp' }],
    { section: 'apps', openRoomId: null, miniApp: null, paneOpen: false },
  ],
  [
    'the tab of apps closes the room without remembering it',
    [...inCall, { kind: 'showSection', section: 'apps' }],
    { openRoomId: null, returnRoomId: null, paneOpen: false },
  ],
  [
    'a late answer does not replace another profile',
    [
      { kind: 'showUser', user: user('boris') },
      { kind: 'userLoaded', user: user('anna', 'Анна') },
    ],
    { profileUser: user('boris') },
  ],
])('%s', (_, steps, expected) => {
  // `toMatchObject` ignores fields that the row doesn't name, so a row must list every field it is
  // meant to protect.
  expect(steps.reduce(navigate, atStart)).toMatchObject(expected);
});

// The room is 'a' throughout, and a null call means that this device is in none. A call in 'b'
// hides the view for both types; otherwise a voice room shows it at once, and a text room only
// when expanded.
it.each([
  { type: 'voice', expanded: null, call: null, shown: true },
  { type: 'voice', expanded: null, call: 'a', shown: true },
  { type: 'voice', expanded: null, call: 'b', shown: false },
  { type: 'text', expanded: null, call: 'a', shown: false },
  { type: 'text', expanded: 'a', call: 'a', shown: true },
  { type: 'text', expanded: 'a', call: 'b', shown: false },
] as const)(
  'the call view of $type room a, expanded $expanded, in call $call: $shown',
  ({ type, expanded, call, shown }) => {
    expect(showsCallView({ ...atStart, expandedCallRoomId: expanded }, { id: 'a', type }, call)).toBe(shown);
  },
);
