/*
 * Tests the voice bot from outside, through the routes and socket events of a running server, with
 * a fake provider that answers, fails or holds back on demand. startCall brings Anna and the bot
 * into a call and returns helpers for speaking and waiting. An answered phrase takes the bot from
 * listening through thinking to speaking, and the end of the speech takes it back. That end comes
 * from the listeners' reports or from a timer, so tests send the reports, move the server's clock
 * or fire the timer by hand.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import type { VoiceBotState } from '../../../protocol/bots/voiceBot';
import { wavHeader } from '../../media/party/demoTrack';
import type { Device } from '../../testing/testPerson';
import type { TestServerOptions } from '../../testing/testServer';
import { eventually, payloadsOf, startBotWorld } from '../testing/botWorld';

/**
 * In mode "free" the bot answers phrases that don't name it. Tests that only look at the
 * transcript choose "mention", so that no answers get in between.
 */
const CONFIG = { name: 'Макс', traits: 'ворчливый', voiceId: 'denis', responseMode: 'free', bargeIn: true };
/**
 * The header announces the 16 bytes of the text behind it. Readable words make it possible to
 * search for traces of the sound later.
 */
const WAV = Buffer.concat([wavHeader(16), Buffer.from('sound of a voice')]);

/**
 * The file's name says WebM whatever the bytes are, which shows that the server goes by the bytes.
 */
function form(bytes: Buffer, clientTranscript?: string): FormData {
  const body = new FormData();
  body.set('audio', new Blob([new Uint8Array(bytes)]), 'utterance.webm');
  if (clientTranscript) body.set('clientTranscript', clientTranscript);
  return body;
}

/** Anna is in the call with the bot. Boris is in the room, but not in the call. */
async function startCall(config: object = {}, options?: TestServerOptions) {
  const world = await startBotWorld(options);
  const { anna, roomId } = world;
  const path = `/api/voice-bot/${roomId}`;
  await anna.emit('voice:join', { roomId });
  await anna.post(`${path}/join`, { config: { ...CONFIG, ...config } });
  const state = (): Promise<VoiceBotState> => anna.get(`${path}/state`);
  return {
    ...world,
    path,
    state,
    botStatus: async () => (await state()).status,
    // Carries its own transcript, so the provider isn't asked to recognise anything.
    say: (clientTranscript: string) => anna.post(`${path}/utterance`, { clientTranscript }),
    // `number` counts all speeches that Anna has received since the start, not those since the
    // last call. The second one therefore needs `speech(2)`, and the newest is returned.
    async speech(number = 1) {
      await eventually(() => payloadsOf(anna, 'voice-bot:speech').length).toBe(number);
      return payloadsOf(anna, 'voice-bot:speech').at(-1);
    },
  };
}

/** The timers that the server starts from now on with this delay, to be fired by hand. */
function watchTimers(delay: number): () => void {
  const timers = vi.spyOn(globalThis, 'setTimeout');
  onTestFinished(() => timers.mockRestore());
  return () => {
    // `splice` empties the record, so that a later call fires only timers started since then.
    // Those with other delays are dropped from it too.
    for (const [work, ms] of timers.mock.calls.splice(0)) if (ms === delay) work();
  };
}

const participants = async (device: Device, roomId: string) => (await device.room(roomId)).voiceParticipants;

it('a typed phrase is thought over, spoken to those in the call, and the bot listens again', async () => {
  const { server, provider, anna, boris, dev, roomId, path, speech, state } = await startCall();
  await boris.events();
  // Boris may type to the bot from outside the call, although he may not speak to it.
  await boris.post(`${path}/prompt`, { text: 'Тайный вопрос' });
  const { audioUrl, speechId, ...spoken } = await speech();
  expect(spoken).toEqual({ roomId, text: provider.answer, fallbackClientTts: false, voiceGender: 'male' });
  // The `s` flag lets the pattern run across lines, so it checks the order in the prompt: name,
  // character, then the question with its author.
  expect(provider.asked('chat')[0]?.text).toMatch(/Макс.*ворчливый.*Борис: Тайный вопрос/s);
  expect((await participants(boris, roomId))?.at(-1)).toMatchObject({
    socketId: `bot:${roomId}`,
    userId: `voice-bot:${roomId}`,
    isBot: true,
    speaking: true,
  });

  const clip = await fetch(server.url + audioUrl, { headers: { authorization: `Bearer ${anna.token}` } });
  expect([clip.headers.get('content-type'), (await clip.text()).slice(0, 4)]).toEqual(['audio/wav', 'RIFF']);
  // The developer is logged in but no member of the room, and so doesn't get the clip.
  expect((await dev.call('GET', audioUrl)).status).toBe(403);

  // None of these three may end the speech: Boris isn't in the call, so neither his report nor his
  // interrupt counts, and Anna's report names another speech.
  await boris.emit('voice-bot:playback-ended', { roomId, speechId });
  await boris.emit('voice-bot:interrupt', { roomId });
  await anna.emit('voice-bot:playback-ended', { roomId, speechId: 'old' });
  expect((await state()).status).toBe('speaking');
  // Anna is the only listener, so her report is enough however early it comes.
  await anna.emit('voice-bot:playback-ended', { roomId, speechId });

  await eventually(() => payloadsOf(boris, 'voice-bot:state').map((one) => one.status)).toEqual([
    'thinking',
    'speaking',
    'listening',
  ]);
  expect(payloadsOf(boris, 'voice-bot:transcript').map(({ entry }) => entry.senderName)).toEqual(['Борис', 'Макс']);
  // Boris follows the states and the transcript, but the speech itself goes only to those in the
  // call.
  expect(payloadsOf(boris, 'voice-bot:speech')).toEqual([]);
  expect(server.findRawTraces('Тайный вопрос')).toEqual([]);
});

it('recognises uploaded sound under the name of its bytes, and takes noise for nothing', async () => {
  const { server, provider, anna, path, state } = await startCall({ responseMode: 'mention' });
  // The first four leave no entry. The last begins like a typical phantom phrase, but goes on with
  // words of its own and is kept.
  for (const heard of [
    '',
    ' ...',
    'Продолжение следует...',
    'Субтитры сделал Кто-то',
    'Спасибо за просмотр, было весело',
  ]) {
    provider.heard = heard;
    await anna.post(`${path}/utterance`, form(WAV));
  }
  // Neither of these two reaches the provider: one brings its own text, the other no sound. That
  // leaves the five requests counted below.
  await anna.post(`${path}/utterance`, form(WAV, 'Свой текст'));
  await anna.post(`${path}/utterance`, { clientTranscript: '' });
  expect((await state()).transcript.map(({ senderName, text }) => `${senderName}: ${text}`)).toEqual([
    'Анна: Спасибо за просмотр, было весело',
    'Анна: Свой текст',
  ]);
  expect(provider.asked('transcription')).toHaveLength(5);
  expect(provider.asked('transcription')[0]).toMatchObject({
    body: { language: 'ru' },
    file: { name: 'speech.wav', bytes: WAV },
  });
  expect(server.findRawTraces('sound of a voice')).toEqual([]);
});

it('refuses what it must', async () => {
  const { anna, boris, dev, path, configure } = await startCall();
  const statusOf = async (device: Device, route: string, body?: unknown) =>
    (await device.call('POST', `${path}/${route}`, body)).status;
  expect((await dev.call('GET', `${path}/state`)).status).toBe(403);
  // These are refused to somebody outside the room, before the state of the call matters.
  for (const route of ['join', 'leave', 'prompt', 'interrupt', 'clear-memory'])
    expect(await statusOf(dev, route)).toBe(403);
  expect(await statusOf(boris, 'utterance', { clientTranscript: 'Я не в звонке' })).toBe(403);
  // Bytes of no known sound format are a bad request, while 2 MiB on top of a valid WAV exceed the
  // limit for files.
  expect(await statusOf(anna, 'utterance', form(Buffer.from('no sound')))).toBe(400);
  expect(await statusOf(anna, 'utterance', form(Buffer.concat([WAV, Buffer.alloc(2 * 1024 * 1024)])))).toBe(413);
  expect(await statusOf(anna, 'join', { config: { name: 'я'.repeat(33) } })).toBe(400);
  // The order matters from here on: the bot leaves while the service still works, so the 409 is
  // due to its absence. Only then is the service switched off, which gives the 503.
  await anna.post(`${path}/leave`);
  expect(await statusOf(anna, 'prompt', { text: 'Ты тут?' })).toBe(409);
  await configure({ enabled: false });
  expect(await statusOf(anna, 'join', { config: CONFIG })).toBe(503);
  await eventually(() => payloadsOf(anna, 'voice-bot:state').at(-1).serviceConfigured).toBe(false);
});

it('in mode "mention" answers its name and typed phrases, and keeps the newest 24 entries', async () => {
  const { anna, path, say, state, botStatus, speech } = await startCall();
  await anna.call('PATCH', `${path}/config`, { responseMode: 'mention' });
  // None of these names the bot, so it stays silent and the transcript holds phrases only. The
  // 25th pushes out "Фраза 1".
  for (let number = 1; number <= 25; number += 1) await say(`Фраза ${number}`);
  const { transcript, status, config } = await state();
  expect([transcript.length, transcript[0]?.text, status]).toEqual([24, 'Фраза 2', 'listening']);
  expect(config).toEqual({ ...CONFIG, responseMode: 'mention' });
  // Lower case is enough to call "Макс".
  await say('макс, ты тут?');
  await speech();
  // Clearing the memory also cuts off the speech that is under way.
  expect((await anna.post(`${path}/clear-memory`)).state).toMatchObject({ transcript: [], status: 'listening' });
  await anna.post(`${path}/prompt`, { text: 'Без имени' });
  // By now it may be thinking or already speaking, depending on how quick the provider was.
  expect(await botStatus()).not.toBe('listening');
});

it('answers what came meanwhile together, once the speech has had its time', async () => {
  const { provider, say, speech } = await startCall();
  // So short that the clip's length, and not the length of the text, decides how long the speech
  // may last. Otherwise the delay below wouldn't match.
  provider.answer = 'Да.';
  const endSpeech = watchTimers(1000 * provider.clipSeconds + 5000);
  await say('Раз');
  await speech();
  // Both arrive during the speech. They wait for its end and then share one request.
  await say('Два');
  await say('Три');
  expect(provider.asked('chat')).toHaveLength(1);
  endSpeech();
  await speech(2);
  // The words before the split close the task in the prompt, so only the phrases to be answered
  // remain.
  expect(provider.asked('chat').map(({ text }) => text.split('это:\n')[1])).toEqual([
    'Анна: Раз',
    'Анна: Два\nАнна: Три',
  ]);
});

// With a clip of 5 seconds, an end is believable after 4.5. At 5 seconds Anna's report suffices;
// at 0 it comes too early, and the speech goes on until Boris has reported as well.
it.each([
  ['the first believable end', 5000, ['listening', 'listening']],
  ['everybody, when nobody could play it', 0, ['speaking', 'listening']],
])('a speech ends with %s', async (_, elapsed, statuses) => {
  // The server asks this function for the time, so the test needs no real waiting.
  let time = Date.now();
  const { anna, boris, provider, roomId, say, speech, botStatus } = await startCall({}, { now: () => time });
  provider.clipSeconds = 5;
  await boris.emit('voice:join', { roomId });
  await say('Расскажи что-нибудь');
  const { speechId } = await speech();
  time += elapsed;
  for (const [index, device] of [anna, boris].entries()) {
    await device.emit('voice-bot:playback-ended', { roomId, speechId });
    expect(await botStatus()).toBe(statuses[index]);
  }
});

// No time is given to the speech here, so Anna's report counts only because she is the last one
// from whom an end is expected.
it('nobody waits for the end from somebody who is deafened', async () => {
  const { anna, boris, roomId, say, speech, botStatus } = await startCall();
  await boris.emit('voice:join', { roomId, deafened: true });
  await say('Привет');
  const { speechId } = await speech();
  await anna.emit('voice-bot:playback-ended', { roomId, speechId });
  expect(await botStatus()).toBe('listening');
});

it('hears the phrases of one person in their order, also when the first takes longer to recognise', async () => {
  const { provider, anna, boris, roomId, path, say, state } = await startCall({ responseMode: 'mention' });
  await boris.emit('voice:join', { roomId });
  // Until `release` is called, the provider leaves its requests unanswered.
  const release = provider.hold();
  const first = anna.post(`${path}/utterance`, form(WAV));
  // The first phrase must have reached the provider before the second is sent, or their order
  // would be left to chance.
  await eventually(() => provider.asked('transcription').length).toBe(1);
  // Not awaited yet: it waits for the first phrase, which waits for `release`, so the test would
  // hang. Boris's phrase can be awaited, because only phrases of the same person wait for each
  // other.
  const second = say('Вторая');
  await boris.post(`${path}/utterance`, { clientTranscript: 'Я вас не жду' });
  release();
  await Promise.all([first, second]);
  expect((await state()).transcript.map(({ text }) => text)).toEqual(['Я вас не жду', provider.heard, 'Вторая']);
});

// The second phrase queues behind one that fails. The failure must reach only the request that
// caused it.
it('a phrase that could not be recognised holds up no other', async () => {
  const { provider, anna, path, say, state } = await startCall({ responseMode: 'mention' });
  Object.assign(provider, { failure: 'down' });
  const release = provider.hold();
  const first = anna.call('POST', `${path}/utterance`, form(WAV));
  await eventually(() => provider.asked('transcription').length).toBe(1);
  const second = say('Вторая');
  release();
  expect((await first).status).toBe(502);
  await second;
  expect((await state()).transcript.map(({ text }) => text)).toEqual(['Вторая']);
});

// The voice gets the host alone, while the transcript keeps the whole address. Both lose the
// markup.
it('says only the site of an address, and writes all of it', async () => {
  const { provider, say, speech, state } = await startCall();
  provider.answer = '**Смотри** тут: https://www.example.com/maps?id=7.';
  await say('Где карта?');
  expect((await speech()).text).toBe('Смотри тут: example.com.');
  expect(provider.asked('speech')[0]?.text).toBe('Смотри тут: example.com.');
  expect((await state()).transcript.at(-1)?.text).toBe('Смотри тут: https://www.example.com/maps?id=7.');
});

it.each(['chat', 'speech'] as const)('an interrupt drops the answer that waits for %s', async (service) => {
  const { provider, anna, roomId, say, speech, state, status } = await startCall();
  // Limits the hold to one service. For "speech" the chat has thus already answered when the
  // interrupt comes, and that text must be dropped too.
  provider.only = service;
  // The answer depends on the question, so a late one to the first phrase would be noticed.
  provider.answer = ({ text }) => (text.includes('Второй') ? 'Новый ответ' : 'Старый ответ');
  const release = provider.hold();
  await say('Первый');
  await eventually(() => provider.asked(service).length).toBe(1);
  await anna.emit('voice-bot:interrupt', { roomId });
  expect([payloadsOf(anna, 'voice-bot:stop'), (await state()).status]).toEqual([[{ roomId }], 'listening']);
  // An interrupted request isn't recorded as an error of the provider.
  expect((await status()).lastError).toBeUndefined();
  // The old answer may arrive only now, and must no longer be spoken or enter the transcript.
  release();
  await say('Второй');
  expect((await speech()).text).toBe('Новый ответ');
  expect((await state()).transcript.map(({ text }) => text)).toEqual(['Первый', 'Второй', 'Новый ответ']);
});

it.each([
  ['down', 'Нет связи с AI-провайдером'],
  ['nonsense', 'AI-провайдер прислал непонятный ответ'],
  ['refusing', 'AI-провайдер отклонил запрос (400)'],
] as const)('a provider that is %s leaves it listening, and a reason that quotes nothing', async (failure, reason) => {
  const { provider, anna, path, say, speech, botStatus, status } = await startCall();
  provider.failure = failure;
  await say('Тайный вопрос');
  await eventually(botStatus).toBe('listening');
  expect((await status()).lastError).toBe(reason);
  // Whoever sent the sound is told the same reason, since recognition fails within their own
  // request.
  expect(await anna.call('POST', `${path}/utterance`, form(WAV))).toEqual({ status: 502, body: { error: reason } });

  // From here on only the speech fails. The answer still goes out as text, without a clip, for the
  // client's own voice.
  provider.only = 'speech';
  await say('А теперь?');
  expect(await speech()).toMatchObject({ audioUrl: '', fallbackClientTts: true, text: provider.answer });
});

it('greets, leaves with the last person, and remembers config and transcript', async () => {
  const { provider, anna, boris, roomId, path, configure, speech, state } = await startCall();
  // With this setting the provider isn't asked for speech, and the greeting is left to the
  // client's voice.
  await configure({ ttsProvider: 'auto' });
  await anna.post(`${path}/leave`);
  // Sent without a config, so the name in the greeting comes from the earlier join.
  await anna.post(`${path}/join`, { greet: true });
  expect(await speech()).toMatchObject({ text: expect.stringContaining('Макс'), fallbackClientTts: true });
  expect(provider.asked('speech')).toEqual([]);

  await boris.emit('voice:join', { roomId });
  expect(payloadsOf(boris, 'voice:existing-peers')[0].peers).toMatchObject([{ userId: anna.id }, { isBot: true }]);
  // Boris is still there, so the bot stays. Once he has left too, it goes, but its config and the
  // greeting in the transcript remain.
  await anna.emit('voice:leave', {});
  expect((await state()).active).toBe(true);
  await boris.emit('voice:leave', {});
  expect(await state()).toMatchObject({
    active: false,
    status: 'listening',
    config: CONFIG,
    transcript: [{ isBot: true }],
  });
  expect(await participants(anna, roomId)).toEqual([]);
});

// The character comes back after the restart, yet a search for its plain words in what the server
// has stored finds nothing.
it('keeps its name and character over a restart, and none of what was said', async () => {
  const { server, say, state } = await startCall({ responseMode: 'mention' });
  await say('Тайный вопрос');
  await server.restart();
  expect(await state()).toMatchObject({
    active: false,
    transcript: [],
    config: { ...CONFIG, responseMode: 'mention' },
  });
  expect(server.findRawTraces('ворчливый')).toEqual([]);
});

it('waits a while for a last person whose connection broke', async () => {
  const { server, anna, boris, roomId, state } = await startCall();
  // 15 seconds is how long the bot stays after the last connection broke. The test fires that
  // timer itself.
  const losePatience = watchTimers(15_000);
  const cutAnna = async () => {
    server.dropConnections(anna.id);
    await eventually(() => participants(boris, roomId)).toMatchObject([{ isBot: true }]);
  };
  // Created before the cut, so that a quick reconnection isn't missed.
  const reconnected = new Promise<void>((resolve) => anna.socket.once('connect', resolve));
  await cutAnna();
  await reconnected;
  await anna.emit('voice:join', { roomId });
  // Anna is back, so the timer that runs out now must not remove the bot. After the second cut she
  // doesn't rejoin, and the same delay ends its stay.
  losePatience();
  expect((await state()).active).toBe(true);
  await cutAnna();
  losePatience();
  expect(await participants(boris, roomId)).toEqual([]);
});

it('sends a long dialogue no more often than a line takes it, and the newest state in the end', async () => {
  const { anna, boris, path, say } = await startCall({ responseMode: 'mention' });
  // Fills the transcript with 24 lines of 2000 characters, so that sending the state becomes
  // costly.
  for (let line = 0; line < 24; line += 1) await say(`${line} `.padEnd(2000, 'x'));
  // Only states sent from here on are counted.
  boris.received.length = 0;
  const changes = Array.from({ length: 200 }, (_, index) =>
    anna.call('PATCH', `${path}/config`, { name: `Бот ${index}` }),
  );
  await Promise.all(changes);
  const states = () => payloadsOf(boris, 'voice-bot:state');
  // Sent after the 200 others were answered. Its name has to arrive, although the states in
  // between may be skipped: fewer than 100 reach Boris.
  await anna.call('PATCH', `${path}/config`, { name: 'Последний' });
  await eventually(() => states().at(-1)?.config.name).toBe('Последний');
  expect(states().length).toBeLessThan(100);
});
