/*
 * Runs several simulated devices against one room and one manual clock, and compares what they
 * hear with what the others send. A test lets callers join, disturbs them by posting, losing or
 * delaying events, then lets the room settle and passes time on the clock before it looks at the
 * connections. Signals travel only when the room delivers them and timers run only when the clock
 * passes, so the order of these calls decides which situation is tested. The last test does the
 * same at random, with seeds that make a failure repeatable.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import type { CallSignal } from '../../../../protocol/calls';
import { createTestCall, send, type TestCaller } from '../testing/testCall';
import { TestConnection } from '../testing/testConnection';
import { quiet } from '../testing/testRoom';
import type { SourceName } from './trackSending';

const heardBy = (caller: TestCaller, other: TestCaller) => caller.connectionTo(other.id).incoming;

// Some tests silence console.warn or spy on the prototype of TestConnection; left in place, those
// spies would carry over into the next test.
afterEach(() => {
  vi.restoreAllMocks();
});

describe('joining', () => {
  it('connects the newcomer with everybody but the bots', async () => {
    const call = createTestCall();
    const anna = call.join('a');
    call.room.enter({ socketId: 'bot:1' });
    await call.room.settle();
    const boris = call.join('b');
    // Sends nothing, but must still hear the others: a connection exists for each pair, whatever
    // flows through it.
    const vera = call.join('c', []);
    await call.room.settle();

    expect(heardBy(anna, boris)).toEqual(['voice of b']);
    expect(heardBy(boris, anna)).toEqual(['voice of a']);
    expect(heardBy(vera, boris)).toEqual(['voice of b']);
    expect(heardBy(boris, vera)).toEqual([]);
    // In the order of opening: "a" was there when boris joined and was called by him, "c" came
    // later and called him.
    expect([...boris.peers.getConnections().keys()]).toEqual(['a', 'c']);

    send(vera, 'voice');
    await call.room.settle();
    expect(heardBy(anna, vera)).toEqual(['voice of c']);
  });

  it('shows the newcomer every picture that is there', async () => {
    const call = createTestCall();
    const anna = call.join('a', ['voice', 'camera', 'screen', 'screenSound']);
    const boris = call.join('b', ['camera']);
    await call.room.settle();
    // The newcomer makes the offer, and onOffer puts anna's tracks into it before she answers.
    // "screen of a" is there twice because the screen and its sound share one stream.
    expect(heardBy(boris, anna)).toEqual(['camera of a', 'screen of a', 'screen of a', 'voice of a']);
    expect(heardBy(anna, boris)).toEqual(['camera of b']);
  });

  it('builds everything anew after each answer to a join, on both sides', async () => {
    const call = createTestCall();
    const [anna, boris] = [call.join('a'), call.join('b')];
    await call.room.settle();
    const before = boris.connectionTo('a');
    // A second join under the same id. Boris closes everything and calls again; his first offer
    // names a connection that anna doesn't know and replies to nothing, so isOutOfStep makes her
    // replace hers as well.
    call.room.enter({ socketId: 'b' });
    await call.room.settle();
    expect(boris.connectionTo('a')).not.toBe(before);
    expect(before.signalingState).toBe('closed');
    expect([heardBy(anna, boris), heardBy(boris, anna)]).toEqual([['voice of b'], ['voice of a']]);

    const now = boris.connectionTo('a');
    // If the room weren't compared, this empty list would close every connection that boris has.
    call.room.post('b', 'voice:existing-peers', { roomId: 'another room', peers: [] });
    await call.room.settle();
    expect(boris.connectionTo('a')).toBe(now);
  });
});

describe('leaving', () => {
  it.each<[string, string, unknown]>([
    ['the server says so', 'voice:peer-left', { socketId: 'b' }],
    ['the list has lost them', 'voice:room-state', { roomId: 'room', participants: [{ socketId: 'a' }] }],
  ])('closes the connection when %s', async (_, event, payload) => {
    const call = createTestCall();
    const anna = call.join('a');
    call.join('b');
    await call.room.settle();
    const connection = anna.connectionTo('b');
    // Neither of these two may close anything: the first is about another room, the second has a
    // text where the list should be.
    call.room.post('a', 'voice:room-state', { roomId: 'another room', participants: [] });
    call.room.post('a', 'voice:room-state', { roomId: 'room', participants: 'nobody?' });
    await call.room.settle();
    expect(anna.gone).toEqual([]);
    call.room.post('a', event, payload);
    await call.room.settle();
    expect(anna.gone).toEqual(['b']);
    expect(connection.signalingState).toBe('closed');
  });

  // The caller is told only if the one who left was named at the join, belongs to somebody else,
  // no other person's device has sent a signal, and no other person's device is left in the list.
  // The last three rows each break one of these conditions.
  it.each([
    { who: 'somebody who was never there', named: ['anna'], leaves: 'anna', isAnswered: false, told: 1 },
    { who: 'somebody who has answered once', named: ['anna'], leaves: 'anna', isAnswered: true, told: 0 },
    { who: 'the first of two such devices', named: ['anna', 'anna 2'], leaves: 'anna', isAnswered: false, told: 0 },
    { who: 'another device of the caller', named: ['boris 2'], leaves: 'boris 2', isAnswered: false, told: 0 },
  ])('tells whoever waits for an answer that nobody is there: $who', async ({ named, leaves, isAnswered, told }) => {
    const call = createTestCall();
    // The part before the space is the person: "anna" and "anna 2" are two devices of one user,
    // and "boris 2" belongs to the caller, so it is never put among the named ones.
    for (const socketId of named) call.room.enter({ socketId, userId: socketId.split(' ')[0] });
    const boris = call.join('boris');
    await call.room.settle();
    // The content doesn't matter. The signal counts as an answer as soon as it arrives from
    // another person's device, before it is handled.
    if (isAnswered) call.room.post('boris', 'voice:signal', { from: leaves, signal: { type: 'candidate' } });
    // A server may say it twice.
    for (let time = 0; time < 2; time += 1) call.room.post('boris', 'voice:peer-left', { socketId: leaves });
    await call.room.settle();
    expect(boris.foundNobody).toBe(told);
  });

  it('in the moment when somebody answers counts as having been there', async () => {
    const call = createTestCall();
    const anna = call.join('anna');
    await call.room.settle();
    const boris = call.join('boris');
    // Delivers step by step and stops as soon as anna's list contains boris. Settling here would
    // go on to the complete connection, and the moment in between would be missed.
    while (!anna.peers.getParticipant('boris')) await call.room.deliver();
    // Closing sends a sign of life to those in the list who have had no signal from this device
    // yet. Boris takes it as an answer, so the departure below doesn't count as nobody being
    // there.
    anna.peers.close();
    await call.room.settle();
    call.room.post('boris', 'voice:peer-left', { socketId: 'anna' });
    await call.room.settle();
    expect(boris.foundNobody).toBe(0);
  });

  it('hears and says nothing afterwards', async () => {
    const call = createTestCall();
    const [anna, boris] = [call.join('a'), call.join('b')];
    await call.room.settle();
    const left = [anna.connectionTo('b'), boris.connectionTo('a')];
    send(anna, 'camera');
    anna.peers.close();
    send(boris, 'camera');
    await call.room.settle();
    expect(anna.peers.getConnections().size).toBe(0);
    // Boris isn't told that anna left, so his connection stays, with an offer for the camera that
    // nobody answers.
    expect(left.map(({ signalingState }) => signalingState)).toEqual(['closed', 'have-local-offer']);
  });
});

describe('signals', () => {
  it('of somebody outside the call open no connection', async () => {
    const call = createTestCall();
    const anna = call.join('a');
    call.room.enter({ socketId: 'bot:1' });
    // Has a channel but isn't in the call, so anna's list doesn't contain it. Told below that "a"
    // is there, it calls her, and its offer must be dropped: an answer would carry her microphone.
    const stranger = call.connect('x');
    await call.room.settle();
    call.room.post('x', 'voice:existing-peers', { roomId: 'room', peers: [{ socketId: 'a' }] });
    call.room.post('a', 'voice:signal', { from: 'bot:1', signal: { type: 'offer', sdp: '' } });
    // A signal that claims to come from the device itself is dropped too, or it would open a
    // connection to itself.
    call.room.post('a', 'voice:signal', { from: 'a', signal: { type: 'offer', sdp: '' } });
    await call.room.settle();
    expect(stranger.connectionTo('a').signalingState).toBe('have-local-offer');
    expect(anna.peers.getConnections().size).toBe(0);
  });

  it('that come too early wait', async () => {
    const call = createTestCall();
    const anna = call.join('a');
    call.room.enter({ socketId: 'b' });
    await call.room.settle();
    // The first candidate already opens anna's connection, but without a remote description all
    // three are kept. Once the offer is accepted they are added in their order, except the second,
    // whose fragment isn't in that offer.
    for (const candidate of ['1', { usernameFragment: 'of a connection that was replaced' }, '2']) {
      call.room.post('a', 'voice:signal', { from: 'b', signal: { type: 'candidate', candidate } });
    }
    await call.room.settle();
    const boris = call.connect('b');
    call.room.post('b', 'voice:existing-peers', { roomId: 'room', peers: [{ socketId: 'a' }] });
    await call.room.settle();
    expect(anna.connectionTo('b').candidates).toEqual(['1', '2']);
    expect(heardBy(boris, anna)).toEqual(['voice of a']);
  });

  it.each([
    { when: 'no offer is open', isOffering: false },
    { when: 'a newer offer is open', isOffering: true },
  ])('that come late are dropped: an answer while $when', async ({ isOffering }) => {
    const call = createTestCall();
    const anna = call.join('a');
    // Records what anna sends from here on, so that her real answer can be played back later, with
    // the name of the offer that it replies to.
    const emit = vi.spyOn(anna.channel, 'emit');
    const boris = call.join('b');
    await call.room.settle();
    const signals = emit.mock.calls.map(([, payload]) => (payload as { signal: CallSignal }).signal);
    const answer = signals.find(({ type }) => type === 'answer');
    expect(answer).toBeDefined();
    if (isOffering) {
      send(boris, 'camera');
      await quiet();
      // Loses the new offer before anna gets it, so it stays open. The old answer then meets a
      // connection that does wait for one, and only the name of the offer shows that it is the
      // wrong one.
      call.room.lose((event) => event === 'voice:signal');
    }

    // Set up after the first agreement, so that only the late answer could be counted.
    const apply = vi.spyOn(boris.connectionTo('a'), 'setRemoteDescription');
    call.room.post('b', 'voice:signal', { from: 'a', signal: answer });
    await call.room.settle();
    expect(apply).not.toHaveBeenCalled();
  });

  it('without sense change nothing', async () => {
    const warn = vi.spyOn(console, 'warn').mockReturnValue();
    const call = createTestCall();
    const [anna, boris] = [call.join('a'), call.join('b')];
    await call.room.settle();
    // A number can't be split like a name, so the check for being out of step throws. The error
    // ends in one warning, and the turn passes on to the next signal of the same device, which the
    // camera below proves.
    call.room.post('a', 'voice:signal', { from: 'b', signal: { type: 'offer', inReplyTo: 5 } });
    send(boris, 'camera');
    await call.room.settle();
    expect(heardBy(anna, boris)).toEqual(['camera of b', 'voice of b']);
    expect(warn).toHaveBeenCalledOnce();
  });

  it('with thousands of lines never reach the browser, and the call goes on', async () => {
    vi.spyOn(console, 'warn').mockReturnValue();
    const apply = vi.spyOn(TestConnection.prototype, 'setRemoteDescription');
    const call = createTestCall();
    const [anna, boris] = [call.join('a'), call.join('b')];
    await call.room.settle();
    // Splitting at the line starts gives 2001 parts, far above the limit of 100, so accept throws
    // before the browser sees the description. The refusal then leads to a new connection.
    const sdp = `o=- 1 1\r\n${'m=video 9 UDP/TLS/RTP/SAVPF 96\r\n'.repeat(2000)}`;
    call.room.post('a', 'voice:signal', { from: 'b', signal: { type: 'offer', sdp } });
    await call.room.settle();
    call.clock.pass(1000);
    await call.room.settle();
    // The spy sees the descriptions of all connections, the ordinary ones too, so only this one is
    // looked for.
    expect(apply.mock.calls.filter(([description]) => description.sdp === sdp)).toEqual([]);
    expect([heardBy(anna, boris), heardBy(boris, anna)]).toEqual([['voice of b'], ['voice of a']]);
  });

  it.each(['offer', 'answer'] as const)('that are lost are asked for again: %s', async (type) => {
    const call = createTestCall();
    const anna = call.join('a');
    await call.room.settle();
    const boris = call.join('b');
    // Waits until pending work has put its signals into the queue, takes out those of the one
    // type, then delivers what remains, until nothing is left.
    do {
      await quiet();
      call.room.lose((_, payload) => (payload as { signal?: CallSignal }).signal?.type === type);
    } while (await call.room.deliver());
    expect(heardBy(boris, anna)).toEqual([]);
    // Exactly the time after which an open offer is sent again. If only the answer was lost, anna
    // recognises the offer by its name and repeats her answer instead of making a new one.
    call.clock.pass(5000);
    await call.room.settle();
    expect([heardBy(anna, boris), heardBy(boris, anna)]).toEqual([['voice of b'], ['voice of a']]);
    // An accepted answer cancels the reminder, so even a minute later nothing may be waiting for
    // delivery.
    call.clock.pass(60_000);
    await quiet();
    expect(await call.room.deliver()).toBe(false);
  });
});

describe('a connection that breaks', () => {
  const everything = ['camera', 'voice'] as SourceName[];
  const all = (id: string) => [`camera of ${id}`, `voice of ${id}`];

  it('gets another path, then a successor, and one more after each failure as long as the call lasts', async () => {
    const call = createTestCall();
    const [anna, boris] = [call.join('a', everything), call.join('b', everything)];
    await call.room.settle();
    const first = anna.connectionTo('b');
    first.changePath('disconnected');
    call.clock.pass(2500);
    call.clock.pass(0);
    expect(first.restartsAsked).toBe(1);

    for (let failure = 0; failure < 20; failure += 1) {
      const broken = [anna.connectionTo('b'), boris.connectionTo('a')];
      for (const connection of broken) connection.changePath('failed');
      // In small steps with deliveries in between, because the two sides need each other's signals
      // while their timers run; one jump of 17 seconds would leave no room for them.
      for (let second = 0; second < 17; second += 1) {
        call.clock.pass(1000);
        await call.room.settle();
      }
      expect(broken.map(({ signalingState }) => signalingState)).toEqual(['closed', 'closed']);
      expect([heardBy(anna, boris), heardBy(boris, anna)]).toEqual([all('b'), all('a')]);
      for (const connection of [anna.connectionTo('b'), boris.connectionTo('a')]) connection.connectionState = 'new';
    }
  });

  // Boris offers his camera, so "a" refuses an offer and "b" the answer to it. Whoever refuses
  // replaces the connection, and the first offer of the new one makes the other side follow.
  it.each([
    { refused: 'an offer', refusing: ['a'] },
    { refused: 'an answer', refusing: ['b'] },
    { refused: 'everything', refusing: ['a', 'b'] },
  ])('because $refused is refused gets a successor that both agree on', async ({ refusing }) => {
    vi.spyOn(console, 'warn').mockReturnValue();
    const call = createTestCall();
    const [anna, boris] = [call.join('a'), call.join('b')];
    await call.room.settle();
    const before = [anna.connectionTo('b'), boris.connectionTo('a')];
    if (refusing.includes('a')) anna.connectionTo('b').refuses = true;
    if (refusing.includes('b')) boris.connectionTo('a').refuses = true;
    send(boris, 'camera');
    if (refusing.length === 2) send(anna, 'camera');
    await call.room.settle();
    call.clock.pass(1000);
    await call.room.settle();

    expect(before.map(({ signalingState }) => signalingState)).toEqual(['closed', 'closed']);
    expect(heardBy(anna, boris)).toEqual(all('b'));
    expect(heardBy(boris, anna)).toEqual(refusing.length === 2 ? all('a') : ['voice of a']);
    // Both could go on replacing each other's connections for ever; silence after a minute shows
    // that they have come to rest.
    call.clock.pass(60_000);
    await quiet();
    expect(await call.room.deliver()).toBe(false);
  });

  it('waits for the channel, and is mended as soon as that returns', async () => {
    const call = createTestCall();
    const [anna] = [call.join('a'), call.join('b')];
    await call.room.settle();
    const connection = anna.connectionTo('b');
    anna.channel.connected = false;
    connection.changePath('disconnected');
    // Without the channel no offer could reach the other side, so no new path is asked for,
    // however long it takes.
    call.clock.pass(60_000);
    call.clock.pass(60_000);
    expect(connection.restartsAsked).toBe(0);

    anna.channel.connected = true;
    call.room.post('a', 'connect');
    await call.room.settle();
    call.clock.pass(0);
    expect(connection.restartsAsked).toBe(1);
    // Lets the new offer be made without delivering it, so that the open state can be seen before
    // the answer settles it.
    await quiet();
    expect(connection.signalingState).toBe('have-local-offer');
    await call.room.settle();
    expect(connection.signalingState).toBe('stable');
  });
});

/** The same numbers for the same seed. */
function createDice(seed: number): (sides: number) => number {
  // Each call moves the state on and scales it to a whole number from 0 to sides - 1. Seed 1 gives
  // 1103527590, about 0.514 of the range, so a throw with 3 sides is 1. Products beyond the exact
  // integers are rounded, but always in the same way, so a seed stays repeatable.
  let state = seed;
  return (sides) => {
    state = (state * 1103515245 + 12345) % 2147483648;
    return Math.floor((state / 2147483648) * sides);
  };
}

it('whatever three people switch on and off, however slowly, and whatever is refused, each gets what the others send', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const names: SourceName[] = ['voice', 'camera', 'screen', 'screenSound'];
  for (let seed = 1; seed <= 60; seed += 1) {
    const dice = createDice(seed);
    const call = createTestCall();
    const callers = ['a', 'b', 'c'].map((id) => call.join(id));
    // What each caller should be sending at the moment, kept apart from the connections and
    // compared with them at the end. Everybody starts with the voice, as join does by default.
    const sent = new Map(callers.map((caller) => [caller, new Set<SourceName>(['voice'])]));
    for (let step = 0; step < 40; step += 1) {
      const caller = callers[dice(3)];
      const name = names[dice(4)];
      const own = caller && sent.get(caller);
      if (dice(4) === 0 && own && name) {
        // Deleting reports whether the source was on; if it wasn't, it is switched on. The set is
        // changed first, so the next line passes on the new state.
        if (!own.delete(name)) own.add(name);
        send(caller, name, own.has(name));
      }
      // In about half of the steps pending work may finish first; in the others the next delivery
      // meets a negotiation that is still under way.
      if (dice(2)) await quiet();
      await call.room.deliver(dice);
      // Slow devices are reminded of what they have long got, and the impatient join again at once.
      if (dice(10) === 0) call.clock.pass(5000);
      // Joining again replaces the connections of this device while signals for the old ones may
      // still be on their way.
      if (dice(20) === 0 && caller) call.room.enter({ socketId: caller.id });
      const [connection] = caller?.peers.getConnections().values() ?? [];
      if (dice(20) === 0 && connection) (connection as unknown as TestConnection).refuses = true;
    }
    // No more disturbances from here: reminders and replacements get time to run, with deliveries
    // after each wait, before the result has to be right.
    for (const wait of [0, 5000, 5000, 16_000, 5000]) {
      call.clock.pass(wait);
      await call.room.settle(dice);
    }
    for (const caller of callers) {
      for (const other of callers.filter((one) => one !== caller)) {
        // The sound of a screen arrives under the stream of the screen, so a caller with both on
        // is expected as "screen of b" twice. Sorted, because the order of switching on doesn't
        // matter.
        const streams = [...(sent.get(other) ?? [])].map((name) => `${name.replace('Sound', '')} of ${other.id}`);
        // The seed in the message is enough to run the same sequence again.
        expect(heardBy(caller, other), `seed ${seed}`).toEqual(streams.sort());
      }
    }
  }
});
