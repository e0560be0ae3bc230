import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { OwnUser, Room } from '../../../protocol/records';
import { showPushNotification } from '../../core/native/notifications';
import { clearNotice, noticeStore } from '../../widgets/notices/notices';
import { standInSession } from '../../widgets/testing/standInSession';
import { callStore, outsideOfCall } from './callState';
import { announceCalls } from './incomingCalls';

const workshop = (people: string[], type = 'voice') =>
  ({
    id: 'workshop',
    displayName: 'Мастерская',
    type,
    voiceParticipants: people.map((userId) => ({ userId, displayName: userId, socketId: userId })),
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
  callStore.setState(outsideOfCall);
  vi.unstubAllGlobals();
  answer.mockReset();
});

const call = () => showPushNotification({ type: 'call', roomId: 'workshop', title: '', body: '' });

it.each([
  { type: 'voice', text: '📞 Мастерская: Борис в голосовом звонке' },
  { type: 'dm', text: '📞 Борис в голосовом звонке' },
])('without permission for notifications a $type call is answered from its notice', async ({ type, text }) => {
  session.store.setState({ rooms: [workshop(['Борис'], type)] });
  await call();
  expect(noticeStore.getState()?.text).toBe(text);
  noticeStore.getState()?.action?.run();
  expect(answer).toHaveBeenCalledExactlyOnceWith('workshop');
});

it('the notice goes once the call is over, or answered here or on another device, and with its layout', async () => {
  const ends = [
    () => session.store.setState({ rooms: [workshop([])] }),
    () => session.store.setState({ rooms: [workshop(['Борис', 'anna'])] }),
    () => callStore.setState({ roomId: 'workshop' }),
    () => stop(),
  ];
  for (const end of ends) {
    callStore.setState(outsideOfCall);
    session.store.setState({ rooms: [workshop(['Борис'])] });
    await call();
    expect(noticeStore.getState()?.action).toBeDefined();
    end();
    expect(noticeStore.getState()).toBeNull();
  }
});

it('who is in a call reads of the other one, without a key that would end the first', async () => {
  callStore.setState({ roomId: 'kitchen', joined: true });
  await call();
  expect(noticeStore.getState()).toMatchObject({ text: expect.stringContaining('Мастерская'), action: undefined });
});

it('a call that the system announces, or a message, shows no notice', async () => {
  await showPushNotification({ type: 'message', roomId: 'workshop', title: 'Борис', body: 'Привет' });
  vi.stubGlobal('Notification', Object.assign(vi.fn(), { permission: 'granted' }));
  await call();
  expect(noticeStore.getState()).toBeNull();
});
