import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { OwnUser, Room } from '../../../protocol/records';
import { createAbilities } from '../../core/session/abilities';
import { compact } from '../../core/session/layoutPolicy';
import type { SessionState } from '../../core/session/sessionState';
import { clearNotice, noticeStore, showNotice, standingNotices } from '../../widgets/notices/notices';
import { standInEnvironment, standInSession } from '../../widgets/testing/standInSession';
import { callStore, outsideOfCall } from './callState';
import { announceCalls } from './incomingCalls';

const workshop = (people: string[], type = 'voice') =>
  ({
    id: 'workshop',
    displayName: 'Мастерская',
    type,
    voiceParticipants: people.map((userId) => ({
      userId,
      displayName: userId,
      socketId: userId,
      isBot: userId === 'бот Маша',
    })),
  }) as Room;

const answer = vi.fn();
const notify = vi.fn();
const abilities = createAbilities();
let session: ReturnType<typeof standInSession>;
let stop: () => void;

beforeEach(() => {
  vi.stubGlobal('Notification', { permission: 'denied' });
  session = standInSession(
    { user: { id: 'anna' } as OwnUser, rooms: [workshop(['Борис'])] },
    {
      registerAbility: abilities.register,
      environment: { ...standInEnvironment(), notify },
      getPolicy: () => compact,
    },
  );
  stop = announceCalls(session, answer);
});
afterEach(() => {
  abilities.end();
  stop();
  clearNotice();
  standingNotices.setState([], true);
  callStore.setState(outsideOfCall);
  vi.unstubAllGlobals();
  answer.mockReset();
  notify.mockReset();
});

const ringing = () => standingNotices.getState()[0];
const call = () => abilities.called('workshop');
const dismiss = () => standingNotices.setState([], true);

it.each([
  { type: 'voice', text: '📞 Мастерская: Борис в голосовом звонке', shownMs: 45_000 },
  { type: 'dm', text: '📞 Борис в голосовом звонке', shownMs: undefined },
])('a $type call is answered from its notice, whatever the system shows', ({ type, text, shownMs }) => {
  session.store.setState({ rooms: [workshop(['Борис', 'бот Маша'], type)] });
  for (const permission of ['denied', 'granted']) {
    vi.stubGlobal('Notification', { permission });
    call();
    expect(ringing()).toMatchObject({ text, shownMs, isUnspoken: permission === 'granted' });
    ringing()?.action?.run();
    expect(answer).toHaveBeenCalledExactlyOnceWith('workshop');
    answer.mockReset();
  }
});

it.each([
  { what: 'that was left alone comes back after a broken line', isDismissed: false, hasHungUp: false, rings: 1 },
  { what: 'that was dismissed stays away after a broken line', isDismissed: true, hasHungUp: false, rings: 0 },
  { what: 'of a call that is over leaves the next one to ring', isDismissed: false, hasHungUp: true, rings: 0 },
])("the notice $what, and so does the system's", ({ isDismissed, hasHungUp, rings }) => {
  for (const type of ['dm', 'voice']) {
    session.store.setState({ rooms: [workshop(['Борис'], type)] });
    call();
    if (isDismissed) dismiss();
    const seenCallers: SessionState['seenCallers'] = hasHungUp ? {} : { workshop: { Борис: 1 } };
    session.store.setState({ rooms: [workshop([], type)], seenCallers });
    expect(ringing()).toBeUndefined();
    session.store.setState({ rooms: [workshop(['Борис'], type)] });
    expect(standingNotices.getState()).toHaveLength(rings);
    expect(notify.mock.calls).toMatchObject(Array(rings).fill([{ type: 'call', roomId: 'workshop', isQuiet: true }]));
    dismiss();
    notify.mockReset();
  }
});

it.each([
  { who: 'a friend who called before the page was opened', type: 'dm', rings: 1 },
  { who: 'a group that was in its call before', type: 'voice', rings: 0 },
])('$who can be answered there: $rings', ({ type, rings }) => {
  session.store.setState({ roomsPhase: 'ready', rooms: [workshop(['Борис'], type)] });
  expect(standingNotices.getState()).toHaveLength(rings);
  dismiss();
  // In another layout it is no news.
  stop();
  stop = announceCalls(session, answer);
  expect(ringing()).toBeUndefined();
});

it('a friend who was answered on another device does not ring when that one hangs up', () => {
  session.store.setState({ rooms: [workshop(['Борис'], 'dm')] });
  call();
  for (const people of [['Борис', 'anna'], ['Борис']]) session.store.setState({ rooms: [workshop(people, 'dm')] });
  expect(ringing()).toBeUndefined();
});

it('it rings, whatever else there is to say, until it is over, or answered here or on another device', () => {
  const ends = [
    () => session.store.setState({ rooms: [workshop([])] }),
    () => session.store.setState({ rooms: [workshop(['бот Маша'])] }),
    () => session.store.setState({ rooms: [workshop(['Борис', 'anna'])] }),
    () => callStore.setState({ roomId: 'workshop' }),
  ];
  for (const end of ends) {
    callStore.setState(outsideOfCall);
    session.store.setState({ rooms: [workshop(['Борис'])] });
    call();
    showNotice('Скопировано');
    expect(ringing()?.action).toBeDefined();
    end();
    expect(ringing()).toBeUndefined();
  }
});

it.each([
  { who: 'a friend who still waits', type: 'dm', waiting: ['Борис'], rings: 1 },
  { who: 'a friend who was answered at last', type: 'dm', waiting: ['Борис'], isAnswered: true, rings: 0 },
  { who: 'a friend who has given up', type: 'dm', waiting: [], rings: 0 },
  { who: 'a group', type: 'voice', waiting: ['Борис'], rings: 0 },
])('after another call, $who rings again: $rings', ({ type, waiting, isAnswered, rings }) => {
  for (const ringsFirst of [true, false]) {
    session.store.setState({ rooms: [workshop(['Борис'], type)] });
    if (ringsFirst) call();
    callStore.setState({ roomId: 'kitchen', joined: true });
    if (!ringsFirst) call();
    expect(ringing()).toBeUndefined();
    session.store.setState({ rooms: [workshop(waiting, type)] });
    if (isAnswered) callStore.setState({ roomId: 'workshop' });
    callStore.setState(outsideOfCall);
    expect(standingNotices.getState()).toHaveLength(rings);
    dismiss();
  }
});

it('a call that rings while the layout changes is answered in the new one', () => {
  call();
  stop();
  const answerInNextLayout = vi.fn();
  stop = announceCalls(session, answerInNextLayout);
  ringing()?.action?.run();
  expect(answerInNextLayout).toHaveBeenCalledExactlyOnceWith('workshop');
  expect(answer).not.toHaveBeenCalled();
});

it('who is in a call reads of the other one, without a key that would end the first', () => {
  callStore.setState({ roomId: 'kitchen', joined: true });
  call();
  expect(noticeStore.getState()?.text).toContain('Мастерская');
  expect(noticeStore.getState()?.action).toBeUndefined();
  expect(ringing()).toBeUndefined();
});
