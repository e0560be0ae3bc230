import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { OwnUser, Room } from '../../../protocol/records';
import { showPushNotification } from '../../core/native/notifications';
import { clearNotice, noticeStore, showNotice, standingNotices } from '../../widgets/notices/notices';
import { standInSession } from '../../widgets/testing/standInSession';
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
let session: ReturnType<typeof standInSession>;
let stop: () => void;

beforeEach(() => {
  vi.stubGlobal('Notification', { permission: 'denied' });
  session = standInSession({ user: { id: 'anna' } as OwnUser, rooms: [workshop(['Борис'])] });
  stop = announceCalls(session, answer);
});
afterEach(() => {
  stop();
  clearNotice();
  standingNotices.setState([], true);
  callStore.setState(outsideOfCall);
  vi.unstubAllGlobals();
  answer.mockReset();
});

const ringing = () => standingNotices.getState()[0];
const call = () => showPushNotification({ type: 'call', roomId: 'workshop', title: '', body: '' });

it.each([
  { type: 'voice', text: '📞 Мастерская: Борис в голосовом звонке', shownMs: 45_000 },
  { type: 'dm', text: '📞 Борис в голосовом звонке', shownMs: undefined },
])('without permission for notifications a $type call is answered from its notice', async ({ type, text, shownMs }) => {
  session.store.setState({ rooms: [workshop(['Борис', 'бот Маша'], type)] });
  await call();
  expect(ringing()).toMatchObject({ text, shownMs });
  ringing()?.action?.run();
  expect(answer).toHaveBeenCalledExactlyOnceWith('workshop');
});

it('it rings, whatever else there is to say, until it is over, or answered here or on another device', async () => {
  const ends = [
    () => session.store.setState({ rooms: [workshop([])] }),
    () => session.store.setState({ rooms: [workshop(['бот Маша'])] }),
    () => session.store.setState({ rooms: [workshop(['Борис', 'anna'])] }),
    () => callStore.setState({ roomId: 'workshop' }),
  ];
  for (const end of ends) {
    callStore.setState(outsideOfCall);
    session.store.setState({ rooms: [workshop(['Борис'])] });
    await call();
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
])('after another call, $who rings again: $rings', async ({ type, waiting, isAnswered, rings }) => {
  for (const ringsFirst of [true, false]) {
    session.store.setState({ rooms: [workshop(['Борис'], type)] });
    if (ringsFirst) await call();
    callStore.setState({ roomId: 'kitchen', joined: true });
    if (!ringsFirst) await call();
    expect(ringing()).toBeUndefined();
    session.store.setState({ rooms: [workshop(waiting, type)] });
    if (isAnswered) callStore.setState({ roomId: 'workshop' });
    callStore.setState(outsideOfCall);
    expect(standingNotices.getState()).toHaveLength(rings);
    standingNotices.setState([], true);
  }
});

it('a call that rings while the layout changes is answered in the new one', async () => {
  await call();
  stop();
  const answerInNextLayout = vi.fn();
  stop = announceCalls(session, answerInNextLayout);
  ringing()?.action?.run();
  expect(answerInNextLayout).toHaveBeenCalledExactlyOnceWith('workshop');
  expect(answer).not.toHaveBeenCalled();
});

it('who is in a call reads of the other one, without a key that would end the first', async () => {
  callStore.setState({ roomId: 'kitchen', joined: true });
  await call();
  expect(noticeStore.getState()).toMatchObject({ text: expect.stringContaining('Мастерская'), action: undefined });
  expect(ringing()).toBeUndefined();
});

it('a call that the system announces, or a message, shows no notice', async () => {
  await showPushNotification({ type: 'message', roomId: 'workshop', title: 'Борис', body: 'Привет' });
  vi.stubGlobal('Notification', Object.assign(vi.fn(), { permission: 'granted' }));
  await call();
  expect([noticeStore.getState(), ringing()]).toEqual([null, undefined]);
});
