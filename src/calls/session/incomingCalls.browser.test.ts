import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { OwnUser, Room } from '../../../protocol/records';
import { browserStorage } from '../../core/native/storage';
import { createAbilities } from '../../core/session/abilities';
import { compact } from '../../core/session/layoutPolicy';
import { clearNotice, dismissNotice, noticeStore, showNotice, standingNotices } from '../../widgets/notices/notices';
import { standInEnvironment, standInSession } from '../../widgets/testing/standInSession';
import { callStore, outsideOfCall } from './callState';
import { announceCalls } from './incomingCalls';

/** "Борис" and "Борис снова" are two presses of the call key. */
const workshop = (presses: string[], type = 'voice') =>
  ({
    id: 'workshop',
    displayName: 'Мастерская',
    type,
    voiceParticipants: presses.map((pressId) => {
      // The word before the space is the person. "Борис снова" gives the userId "Борис" with a
      // press of its own, and "бот Маша" gives the userId "бот", which makes it a bot.
      const [userId] = pressId.split(' ');
      return { userId, pressId, displayName: userId, socketId: pressId, isBot: userId === 'бот' };
    }),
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
      environment: { ...standInEnvironment(), storage: browserStorage, notify },
      getPolicy: () => compact,
    },
  );
  stop = announceCalls(session, answer);
});
afterEach(() => {
  // Ends before stop() unsubscribes the ability, because its onEnd removes the stored presses.
  // Left in storage, they would settle the calls of the next test.
  abilities.end();
  stop();
  clearNotice();
  // With true the list is replaced. A plain setState of zustand would merge the empty array into
  // the old state and keep its notices.
  standingNotices.setState([], true);
  callStore.setState(outsideOfCall);
  vi.unstubAllGlobals();
  answer.mockReset();
  notify.mockReset();
});

const ringing = () => standingNotices.getState()[0];
const call = () => abilities.called('workshop');
/** As the notice's key does. */
const decline = () => {
  const notice = ringing();
  if (!notice) return;
  // Dismissing comes with onClose, which writes the room's presses to the record. Without that the
  // call could ring again.
  dismissNotice(notice);
  notice.onClose?.();
};
/** The page is loaded again, or another layout takes over. */
const restart = () => {
  // What announceCalls holds in memory is lost here. The stored record and the notices that stand
  // survive.
  stop();
  stop = announceCalls(session, answer);
};

it.each([
  { type: 'voice', text: '📞 Мастерская: Борис в голосовом звонке', shownMs: 45_000 },
  { type: 'dm', text: '📞 Борис в голосовом звонке', shownMs: undefined },
])('a $type call is answered from its notice, whatever the system shows', ({ type, text, shownMs }) => {
  // The bot comes last in the list, yet the text must name Борис.
  session.store.setState({ rooms: [workshop(['Борис', 'бот Маша'], type)] });
  for (const permission of ['denied', 'granted']) {
    vi.stubGlobal('Notification', { permission });
    // In the second round the notice of the first still stands. That isUnspoken changes to true
    // shows that the new one took its place.
    call();
    expect(ringing()).toMatchObject({ text, shownMs, isUnspoken: permission === 'granted' });
    ringing()?.action?.run();
    expect(answer).toHaveBeenCalledExactlyOnceWith('workshop');
    answer.mockReset();
  }
});

it.each([
  { what: 'that was left alone comes back after a broken line', isDeclined: false, next: 'Борис', rings: 1 },
  { what: 'that was declined stays away after a broken line', isDeclined: true, next: 'Борис', rings: 0 },
  { what: 'of a call that is over leaves the next one to ring', isDeclined: false, next: 'Борис снова', rings: 0 },
])("the notice $what, and so does the system's", ({ isDeclined, next, rings }) => {
  for (const type of ['dm', 'voice']) {
    session.store.setState({ rooms: [workshop(['Борис'], type)] });
    call();
    if (isDeclined) decline();
    // An empty room looks the same for a broken line and for a call that is over. A notice that
    // still rings is withdrawn and its presses are kept, but a declined one is gone already and
    // leaves nothing to bring back.
    session.store.setState({ rooms: [workshop([], type)] });
    expect(ringing()).toBeUndefined();
    // The same press "Борис" brings the notice back without call(). "Борис снова" is the same
    // person with another press, so it has to wait for a call() of its own.
    session.store.setState({ rooms: [workshop([next], type)] });
    expect(standingNotices.getState()).toHaveLength(rings);
    expect(notify.mock.calls).toMatchObject(Array(rings).fill([{ type: 'call', roomId: 'workshop', isQuiet: true }]));
    abilities.end();
    standingNotices.setState([], true);
    // After "Борис снова" the old press is still kept as cut off. Without a restart it would ring,
    // and notify, as soon as the next round puts Борис into the room.
    restart();
    notify.mockReset();
  }
});

it.each([
  { who: 'a friend who called before the page was opened', type: 'dm', rings: 1 },
  { who: 'a group that was in its call before', type: 'voice', rings: 0 },
])('$who can be answered there: $rings', ({ type, rings }) => {
  // No call() is made: the change of roomsPhase alone makes waiting friends ring, and groups are
  // passed over.
  session.store.setState({ roomsPhase: 'ready', rooms: [workshop(['Борис'], type)] });
  expect(standingNotices.getState()).toHaveLength(rings);
  decline();
  restart();
  expect(ringing()).toBeUndefined();
});

it('a friend who stays in a call that was left is not offered again, and rings when calling again', () => {
  session.store.setState({ rooms: [workshop(['Борис', 'anna'], 'dm')] });
  callStore.setState({ roomId: 'workshop', joined: true });
  callStore.setState(outsideOfCall);
  session.store.setState({ rooms: [workshop(['Борис'], 'dm')] });
  // Leaving has stored the presses of both. The restart forgets what was known only in memory, so
  // the stored record alone must keep the notice away.
  restart();
  expect(ringing()).toBeUndefined();
  session.store.setState({ rooms: [workshop(['Борис снова'], 'dm')] });
  call();
  expect(ringing()).toBeDefined();
});

it('a friend whose call could not be joined still waits', () => {
  session.store.setState({ rooms: [workshop(['Борис'], 'dm')] });
  call();
  callStore.setState({ roomId: 'workshop', connecting: true });
  // Leaving a direct call normally settles its presses. A failedRoomId equal to the room that was
  // left prevents this, so the friend is offered again.
  callStore.setState({ ...outsideOfCall, failedRoomId: 'workshop' });
  expect(ringing()).toBeDefined();
});

it('whoever joins a declined call shows no notice, also after the first caller has gone', () => {
  call();
  decline();
  // One settled press settles everybody beside it. Борис brings Вера into the record, and Вера, by
  // then alone, brings in Глеб.
  for (const presses of [['Борис', 'Вера'], ['Вера'], ['Вера', 'Глеб']]) {
    session.store.setState({ rooms: [workshop(presses)] });
    call();
    expect(ringing()).toBeUndefined();
  }
  session.store.setState({ rooms: [workshop(['Вера снова'])] });
  call();
  expect(ringing()).toBeDefined();
});

it('a friend whose call was declined rings from another device, and stays away once that is declined too', () => {
  session.store.setState({ rooms: [workshop(['Борис'], 'dm')] });
  call();
  decline();
  // In a direct chat every press must be settled to keep it quiet. "Борис" is, "Борис снова" is
  // not, so it rings.
  session.store.setState({ rooms: [workshop(['Борис', 'Борис снова'], 'dm')] });
  call();
  expect(ringing()).toBeDefined();
  // The notice settles whoever is in the room when it closes, here both presses, so the one that
  // remains stays quiet as well.
  decline();
  for (const presses of [['Борис', 'Борис снова'], ['Борис']]) {
    session.store.setState({ rooms: [workshop(presses, 'dm')] });
    call();
    expect(ringing()).toBeUndefined();
  }
});

it('a friend who was answered on another device does not ring when that one hangs up', () => {
  session.store.setState({ rooms: [workshop(['Борис'], 'dm')] });
  call();
  // callStore has no room, so anna answered elsewhere. The notice goes when she appears, and since
  // Борис is still there, his press is not kept for a return once she leaves.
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
    // A passing notice has a store of its own and must not push out the one that rings.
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
  { who: 'a friend who was declined in another window', type: 'dm', waiting: ['Борис'], isDeclined: true, rings: 0 },
  { who: 'a friend who was answered on another device', type: 'dm', waiting: ['Борис'], isElsewhere: true, rings: 0 },
  { who: 'a group', type: 'voice', waiting: ['Борис'], rings: 0 },
])('after another call, $who rings again: $rings', ({ type, waiting, isAnswered, isDeclined, isElsewhere, rings }) => {
  // The friend rings either before the other call is joined or while it runs. What happens after
  // that call must not depend on it.
  for (const ringsFirst of [true, false]) {
    session.store.setState({ rooms: [workshop(['Борис'], type)] });
    if (ringsFirst) call();
    callStore.setState({ roomId: 'kitchen', joined: true });
    if (!ringsFirst) call();
    expect(ringing()).toBeUndefined();
    // With anna in this room while this page is in the kitchen, the press of Борис is noted as
    // answered elsewhere.
    if (isElsewhere) session.store.setState({ rooms: [workshop(['Борис', 'anna'], type)] });
    session.store.setState({ rooms: [workshop(waiting, type)] });
    if (isAnswered) callStore.setState({ roomId: 'workshop' });
    // Writes to storage directly, as another window would. The record is loaded anew at each
    // check, so no event is needed.
    if (isDeclined) browserStorage.setItem('qel_settled_calls', '["Борис"]');
    callStore.setState(outsideOfCall);
    expect(standingNotices.getState()).toHaveLength(rings);
    abilities.end();
    standingNotices.setState([], true);
  }
});

it('a call that rings while the layout changes is answered in the new one', () => {
  call();
  stop();
  const answerInNextLayout = vi.fn();
  // Starting anew rings again for each notice that still stands, which ties its key to the new
  // answer function.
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
