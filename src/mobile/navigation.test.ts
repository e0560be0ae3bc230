/*
 * Checks the navigation reducer without rendering anything, by feeding it states and steps. The
 * first table runs one step per case and compares the whole resulting state, so a field that
 * changes unexpectedly fails the test. The second opens a mini-app, runs further steps and
 * compares only the fields it names. The last test keeps pressing back until the reducer hands
 * back the object it was given.
 */
import { expect, it } from 'vitest';
import type { KnownUser } from '../people/completeUser';
import { atStart, type Navigation, navigate, type Step } from './navigation';

const anna: KnownUser = { id: 'anna', username: 'anna', displayName: 'Анна' };
const inRoom: Navigation = { ...atStart, activeTab: 'friends', openRoomId: 'listed' };
/**
 * Plays the part of the room list. The prefix test lets 'listed' and 'listed 2' both exist, while
 * 'gone' does not.
 */
const isListed = (roomId: string) => roomId.startsWith('listed');

// `leadsTo` needs only the fields that differ from `from`. The party case spreads `atStart`
// because nearly everything has to be reset there, including `openRoomId`, which `inRoom` sets to
// 'listed'.
it.each<[what: string, from: Navigation, step: Step, leadsTo: Partial<Navigation>]>([
  [
    'another chat replaces what lay above the first one',
    { ...inRoom, roomDetailsShown: true, profileUser: anna, callShown: true, lobbyRoomId: 'listed' },
    { kind: 'openRoom', roomId: 'listed 2' },
    { openRoomId: 'listed 2', roomDetailsShown: false, profileUser: null, callShown: false, lobbyRoomId: null },
  ],
  [
    'a party that a notification leads to lies under nothing',
    { ...inRoom, roomDetailsShown: true, profileUser: anna, callShown: true, lobbyRoomId: 'listed' },
    { kind: 'openParty', partyId: 'party' },
    {
      ...atStart,
      activeTab: 'apps',
      appsView: 'watch_party',
      pendingWatchPartyId: 'party',
    },
  ],
  [
    'the lobby of another call shows above the running one',
    { ...inRoom, callShown: true },
    { kind: 'openLobby', roomId: 'listed 2' },
    { callShown: false, lobbyRoomId: 'listed 2' },
  ],
  ['other chats may come', { ...inRoom, lobbyRoomId: 'listed 2' }, { kind: 'roomsChanged' }, {}],
  [
    'a call that nobody can join any more',
    { ...inRoom, lobbyRoomId: 'gone' },
    { kind: 'roomsChanged' },
    { lobbyRoomId: null },
  ],
  [
    'joining leads out of the lobby',
    { ...inRoom, lobbyRoomId: 'listed' },
    { kind: 'showCall' },
    { callShown: true, lobbyRoomId: null },
  ],
  [
    'a call covers the details and the card that were open when it was answered',
    { ...inRoom, roomDetailsShown: true, profileUser: anna },
    { kind: 'showCall' },
    { callShown: true, roomDetailsShown: false, profileUser: null },
  ],
  [
    'a chat that is gone closes with its details',
    { ...inRoom, openRoomId: 'gone', roomDetailsShown: true },
    { kind: 'roomsChanged' },
    { openRoomId: null, roomDetailsShown: false },
  ],
  ['no chat, no details', atStart, { kind: 'showDetails' }, {}],
  [
    'details and call make room for a card',
    { ...inRoom, roomDetailsShown: true, callShown: true },
    { kind: 'showUser', user: anna },
    { roomDetailsShown: false, callShown: false, profileUser: anna },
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
    { ...inRoom, profileUser: anna, callShown: true },
    { kind: 'signedOut' },
    { openRoomId: null, profileUser: null, callShown: false },
  ],
])('%s', (_, from, step, leadsTo) => {
  // An empty `leadsTo` means that no value may change. The comparison is by value and does not ask
  // for the same object: 'showDetails' without a chat passes although it returns a copy.
  expect(navigate(from, step, isListed)).toEqual({ ...from, ...leadsTo });
});

const toStudio: Step = { kind: 'openMiniApp', app: 'stickers' };
const back: Step = { kind: 'back' };

// Each case starts by opening the mini-app, and `steps` come after that. In the first one the app
// closes room 'listed' and remembers it, and back then reopens it on the chats tab, although the
// person started on the friends tab.
it.each<[what: string, from: Navigation, steps: Step[], leadsTo: Partial<Navigation>]>([
  ['the chat it was opened from', inRoom, [back], { activeTab: 'chats', openRoomId: 'listed', appsReturnRoomId: null }],
  ['that chat from the hub too', inRoom, [{ kind: 'openTab', tab: 'apps' }, back], { openRoomId: 'listed' }],
  ['the list if the chat is gone', { ...inRoom, openRoomId: 'gone' }, [back], { activeTab: 'chats', openRoomId: null }],
  ['the hub without a chat', atStart, [back], { activeTab: 'apps', appsView: null }],
  [
    'the hub after a visit to another tab',
    inRoom,
    [{ kind: 'openTab', tab: 'calls' }, toStudio, { kind: 'backFromMiniApp' }],
    { activeTab: 'apps', appsView: null, openRoomId: null },
  ],
])('the way back from a mini-app leads to %s', (_, from, steps, leadsTo) => {
  // `reduce` hands the state from one step to the next, beginning with `from`. `toMatchObject`
  // ignores fields that a case does not list.
  expect([toStudio, ...steps].reduce((state, step) => navigate(state, step, isListed), from)).toMatchObject(leadsTo);
});

it('back closes one thing at a time, and then leaves', () => {
  let state: Navigation = { ...inRoom, roomDetailsShown: true, profileUser: anna, callShown: true };
  const shown: unknown[] = [];
  // Ends only because `navigate` returns the very same object when nothing is left to close. A
  // copy with equal values would keep this loop running forever. Here five presses change
  // something, and the sixth returns the state it was given.
  for (;;) {
    const next = navigate(state, { kind: 'back' }, isListed);
    if (next === state) break;
    state = next;
    // The call is not recorded, but it shows in the first entry: that press closed the call, so
    // the card, the details and the chat are all still there. The card, the details, the chat and
    // the tab follow, one per press.
    shown.push([state.activeTab, state.openRoomId, state.roomDetailsShown, state.profileUser]);
  }
  expect(shown).toEqual([
    ['friends', 'listed', true, anna],
    ['friends', 'listed', true, null],
    ['friends', 'listed', false, null],
    ['friends', null, false, null],
    ['chats', null, false, null],
  ]);
});
