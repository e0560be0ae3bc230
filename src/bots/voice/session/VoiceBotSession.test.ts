/*
 * Tests the session without any interface, through a scene whose requests, clock, channel, player
 * and listener the test controls. Most tests start from inCall, with a joined call and a loaded
 * state, then produce events or answers in an awkward order and look at the store, the listener or
 * the player. The groups cover keeping the state current, listening and speech; the last two tests
 * deal with late failures and the end of a person's session.
 */
import { describe, expect, it } from 'vitest';
import { outsideOfCall } from '../../../calls/session/callState';
import { botState, CONFIG, createBotScene } from '../testing/botScene';

const speech = { roomId: 'kitchen', speechId: 's1', text: 'Привет' };

/**
 * Answers the first state request, so the test begins with nothing pending. The returned now is a
 * function and reads the store afresh on each call.
 */
async function inCall(state = botState()) {
  const scene = createBotScene();
  const bot = scene.createBot();
  scene.joinCall();
  await scene.request('kitchen/state').answer(state);
  return { ...scene, bot, now: bot.store.getState };
}

describe('the state', () => {
  it('takes nothing from the room before, and sends no microphone to a bot that is not here', async () => {
    const { bot, now, joinCall, request, channel, listener } = await inCall();
    // This request and the reload caused by the reconnect below are both still open when the room
    // changes.
    void bot.updateConfig(CONFIG);
    channel.receive('connect');

    joinCall({ roomId: 'porch' });
    // Three late messages about the kitchen follow, two answers and an event. None may touch the
    // porch.
    await request('kitchen/config').answer({ state: botState() });
    await request('kitchen/state').answer(botState());
    channel.receive('voice-bot:state', botState());

    // Loading is true because the porch's own request is unanswered, and busy is null although the
    // config request belonged to the room before.
    expect(now()).toMatchObject({ roomId: 'porch', state: null, loading: true, busy: null });
    expect(listener.running).toBe(false);
  });

  it('prefers an event to the slower answer', async () => {
    const { bot, now, request, channel } = await inCall(botState({ active: false }));
    void bot.summon(CONFIG);
    // Arrives while the summons is pending, so it is newer than the answer's state. The answer
    // still has to end busy, but must not turn 'speaking' back into 'listening'.
    channel.receive('voice-bot:state', botState({ status: 'speaking' }));
    await request('join').answer({ state: botState({ status: 'listening' }) });
    expect(now()).toMatchObject({ state: { status: 'speaking' }, busy: null });
  });

  it('is loaded again after a lost request and after a reconnect', async () => {
    const { createBot, joinCall, request, clock, channel, listener } = createBotScene();
    createBot();
    joinCall();
    await request('state').cut();
    // Five seconds are enough for the retry to be sent; nothing else asks for the state here.
    clock.pass(5000);
    await request('state').answer(botState());
    expect(listener.running).toBe(true);

    // Events may have been missed while the connection was down, so a reconnect asks again even
    // though a state is already there.
    channel.receive('connect');
    await request('state').answer(botState({ active: false }));
    expect(listener.running).toBe(false);
  });

  // In both rows the old state still says the bot is active. Without a retry the microphone would
  // go on listening for a bot that has left.
  it.each([
    ['is lost', undefined],
    ['meets a server that is still starting', 503],
  ])('does not stay outdated when the request after a reconnect %s', async (_, status) => {
    const { request, clock, channel, listener } = await inCall();
    channel.receive('connect');
    // No status stands for a lost request, a number for an answer with that code.
    await (status ? request('state').answer({}, status) : request('state').cut());
    clock.pass(5000);
    await request('state').answer(botState({ active: false }));
    expect(listener.running).toBe(false);
  });

  it('is not replaced by the late answer to an older request', async () => {
    const { bot, request, channel, listener } = await inCall();
    bot.showPanel('kitchen');
    // Taken before the reconnect adds a second request for the same path, so that the two can be
    // answered in reverse order.
    const older = request('state');
    channel.receive('connect');
    await request('state').answer(botState({ active: false }));
    await older.answer(botState());
    expect(listener.running).toBe(false);
  });

  it('keeps the newest 24 phrases of this room, each once', async () => {
    // Already at the limit: one new phrase makes 25, and 'old 0' has to go.
    const transcript = Array.from({ length: 24 }, (_, index) => ({ id: `old ${index}` }));
    const { now, channel } = await inCall(botState({ transcript }));
    channel.receive('voice-bot:transcript', { roomId: 'kitchen', entry: { id: 'new' } });
    // The same id again must neither add an entry nor push out another old one.
    channel.receive('voice-bot:transcript', { roomId: 'kitchen', entry: { id: 'new' } });
    channel.receive('voice-bot:transcript', { roomId: 'porch', entry: { id: 'foreign' } });
    expect(now().state?.transcript.map(({ id }) => id)).toEqual([...transcript.slice(1).map(({ id }) => id), 'new']);
  });

  it("asks nothing about a party's voice channel", () => {
    const { createBot, joinCall, requests } = createBotScene();
    createBot();
    // Joining an ordinary room asks for its state at once, as inCall relies on; here the list of
    // requests stays empty.
    joinCall({ roomId: 'wp:1' });
    expect(requests).toEqual([]);
  });
});

describe('listening', () => {
  // The three changes reach the same result by different ways: a muted microphone, a call that is
  // reconnecting, and no call.
  it.each([{ muted: true }, { reconnecting: true }, outsideOfCall])('pauses for a call that is %j', async (change) => {
    const { call, listener, joinCall, channel } = await inCall();
    call.setState(change);
    expect(listener.running).toBe(false);

    joinCall({ muted: false, reconnecting: false });
    // Leaving the call may have cost the session its state, so an event supplies it again before
    // listening is expected to resume.
    channel.receive('voice-bot:state', botState());
    expect(listener.options?.mode).toBe('server');
  });

  it('follows microphone, settings and sensitivity without a restart', async () => {
    const { bot, call, channel, listener, storage } = await inCall();
    const micStream = {} as MediaStream;
    call.setState({ micStream });
    channel.receive('voice-bot:state', botState({ status: 'thinking', config: { ...CONFIG, bargeIn: false } }));
    bot.hearing.setVadSensitivity(120);

    // One start in total shows that the stream, bargeIn and the sensitivity reached the running
    // listener. The 120 is clamped to 95, and the clamped value is also what gets stored.
    expect(listener).toMatchObject({ starts: 1, options: { bargeIn: false, vadSensitivity: 95 } });
    expect(listener.options?.stream).toBe(micStream);
    expect(storage.getItem('qel_voice_bot_vad_sens')).toBe('95');
  });

  // Here the bot is inactive at first and the microphone is missing when it becomes active, so
  // listening can't begin until the call is joined again.
  it('begins when a late microphone arrives, and changes to the recogniser with the server', async () => {
    const { call, joinCall, channel, listener } = await inCall(botState({ active: false }));
    call.setState({ micStream: null });
    channel.receive('voice-bot:state', botState());
    joinCall();
    expect(listener.options?.mode).toBe('server');

    // With no recogniser reported by the server, the mode has to change from 'server' to 'browser'
    // during the call.
    channel.receive('voice-bot:state', botState({ sttCapabilities: {} }));
    expect(listener.options?.mode).toBe('browser');
  });

  it('reports failing phrases once, until one arrives', async () => {
    const { now, listener, request, notices } = await inCall();
    // Speaks one phrase through the listener's callback and answers the request it causes.
    const say = (reply: object, status: number) => {
      listener.options?.onUtterance({ clientTranscript: 'Привет' });
      return request('utterance').answer(reply, status);
    };
    await say({ error: 'Сервис молчит' }, 502);
    await say({ error: 'Сервис молчит' }, 502);
    // Two failures in a row leave one notice. Otherwise a broken service would raise one for every
    // phrase spoken.
    expect([now().error, notices]).toEqual(['Сервис молчит', ['Сервис молчит']]);

    await say({}, 200);
    expect(now().error).toBeNull();

    // An error of the listener itself is cleared by the next phrase that arrives, just like one
    // from the server.
    listener.options?.onError?.('Распознавание не работает');
    await say({}, 200);
    expect(now().error).toBeNull();
  });
});

describe('speech', () => {
  it("plays at the call's volume times the bot's, and reports its end on the latest channel", async () => {
    const { channel, openChannel, player, devices, preferences, call } = await inCall();
    channel.receive('voice-bot:speech', speech);
    // Changed after the speech has arrived, so the new values must reach the player without
    // waiting for the next phrase.
    preferences.set({ volume: 50, peerVolumes: { 'voice-bot:kitchen': 150 } });
    call.setState({ deafened: true });
    devices.set({ outputId: 'headset' });
    // 50 percent for the call times 150 percent for the bot is 0.5 × 1.5 = 0.75.
    expect(player.options).toEqual({ volume: 0.75, sinkId: 'headset', deafened: true });

    // Opened while the phrase is playing. Its end must be reported here and not on the channel
    // that delivered it.
    const next = openChannel();
    player.playing?.end();
    expect(next.sent).toEqual([['voice-bot:playback-ended', { roomId: 'kitchen', speechId: 's1' }]]);
  });

  // Lets the table below name what the cases receive; each picks the part of the scene it needs.
  type Scene = Awaited<ReturnType<typeof inCall>>;
  it.each<[string, (scene: Scene) => void]>([
    ['the server stops it', ({ channel }) => channel.receive('voice-bot:stop', { roomId: 'kitchen' })],
    ['the bot leaves', ({ channel }) => channel.receive('voice-bot:state', botState({ active: false }))],
    ['the person talks over it', ({ listener }) => listener.options?.onBargeIn()],
    ['the person hangs up', ({ call }) => call.setState(outsideOfCall)],
  ])('ends when %s', async (_, happen) => {
    const scene = await inCall();
    // With the panel open the room stays in view after hanging up, so the speech has to end
    // because of the call and not because the room is gone.
    scene.bot.showPanel('kitchen');
    scene.channel.receive('voice-bot:speech', speech);
    // A stop for another room must change nothing, which the next line confirms before the real
    // cause happens.
    scene.channel.receive('voice-bot:stop', { roomId: 'porch' });
    expect(scene.player.playing).not.toBeNull();
    happen(scene);
    expect(scene.player.playing).toBeNull();
  });

  it('goes on when the panel closes, and never plays outside of the call', async () => {
    const { bot, channel, player, call } = await inCall();
    channel.receive('voice-bot:speech', speech);
    // showPanel returns the function that closes the panel, so this opens and closes it at once.
    // The call alone must keep the speech going.
    bot.showPanel('kitchen')();
    expect(player.playing).not.toBeNull();

    // Keeps the session on the kitchen without a call: the bot can be seen, but its speech must
    // not start.
    bot.showPanel('kitchen');
    call.setState(outsideOfCall);
    channel.receive('voice-bot:speech', speech);
    expect(player.playing).toBeNull();
  });
});

it('tells of a failure that comes after its panel has closed', async () => {
  const { createBot, request, notices } = createBotScene();
  const bot = createBot();
  const close = bot.showPanel('kitchen');
  void bot.summon(CONFIG);
  // The answer comes when no panel is left to show the error, so it has to appear as a notice.
  close();
  await request('join').answer({ error: 'Не настроен' }, 503);
  expect(notices).toEqual(['Не настроен']);
});

it('leaves nothing for the next person', async () => {
  const { bot, now, abilities, listener } = await inCall();
  bot.editDraft('kitchen', { prompt: 'Секрет' });
  // Ends the person's session while a draft, a loaded state and a running listener exist; the
  // three are checked together below.
  abilities.end();
  expect([now().state, bot.drafts.getState(), listener.running]).toEqual([null, {}, false]);
});
