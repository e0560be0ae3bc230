import { expect, it, onTestFinished, vi } from 'vitest';
import { AI_PROVIDER_PRESETS } from '../../../protocol/bots/aiSettings';
import { wavHeader } from '../../media/party/demoTrack';
import { AI_KEY, startFakeAiProvider } from '../../testing/fakeAiProvider';
import { fileForm } from '../../testing/stickerFiles';
import { makeGroup } from '../../testing/testPerson';
import { eventually, payloadsOf, startBotWorld } from '../testing/botWorld';

const [CONFIG, TEST] = ['/api/dev/ai-bot/config', '/api/dev/ai-bot/test'];

it('only developers see, change and test the settings', async () => {
  const { anna } = await startBotWorld();
  const answers = [
    await anna.call('GET', '/api/dev/ai-bot/status'),
    await anna.call('POST', CONFIG, {}),
    await anna.call('POST', TEST),
  ];
  expect(answers.map(({ status }) => status)).toEqual([403, 403, 403]);
});

it('tests the stored model, sending nothing but model and messages', async () => {
  const { dev, provider, configure } = await startBotWorld();
  await configure({ chatModel: 'own-model' });
  provider.answer = '<think>Что бы сказать?</think>\nПривет!';
  expect(await dev.post(TEST)).toEqual({ ok: true, chatModel: 'own-model', sample: 'Привет!' });
  expect(provider.asked('chat')[0]?.body).toEqual({ model: 'own-model', messages: expect.any(Array) });
});

it('keeps keys over a restart, readable neither in the data folder nor in an answer', async () => {
  const { server, dev, configure, status } = await startBotWorld();
  const keys = { apiKey: AI_KEY, whisperApiKey: 'whisper-key-0123456789', ttsApiKey: 'short-key' };
  await configure(keys);
  await configure({ apiKey: '', ttsVoice: 'voice-of-the-test' });
  await server.restart();
  expect(await dev.post(TEST)).toMatchObject({ ok: true });
  const shown = await status();
  expect(shown).toMatchObject({ apiKeyMasked: 'sk-s…ider', whisperApiKeySource: 'settings', ttsApiKeyMasked: '…' });
  for (const key of Object.values(keys)) {
    expect(JSON.stringify(shown)).not.toContain(key);
    expect(server.findRawTraces(key)).toEqual([]);
  }
  expect(server.findRawTraces('Борис')).not.toEqual([]);
});

it('sends a stored key only to the address for which it was entered', async () => {
  const { configure, dev, provider } = await startBotWorld();
  const other = await startFakeAiProvider();
  onTestFinished(() => other.close());
  await configure({ whisperApiKey: 'sk-whisper-0123456789', ttsApiKey: 'sk-speech-01234567890' });

  const moved = await configure({ baseUrl: other.url });
  expect(moved).toMatchObject({ apiKeySource: 'local', whisperApiKeySource: '', ttsApiKeySource: '' });
  await dev.post(TEST);
  expect(other.asked('chat').map(({ key }) => key)).toEqual(['']);

  // The main key serves recognition and speech only at its own address.
  expect(await configure({ apiKey: AI_KEY, whisperBaseUrl: provider.url })).toMatchObject({
    apiKeySource: 'settings',
    whisperApiKeySource: 'settings',
    ttsApiKeySource: 'inherited',
  });
  expect(await configure({ clearWhisperApiKey: true })).toMatchObject({ whisperApiKeySource: '' });
  expect(await configure({ baseUrl: `${other.url}/beta` })).toMatchObject({ apiKeySource: 'settings' });
  expect(await configure({ baseUrl: provider.url })).toMatchObject({
    apiKeySource: 'local',
    ttsApiKeySource: 'settings',
  });
});

it('says where each key comes from', async () => {
  const remote = { baseUrl: 'https://ai.example/v1/', clearApiKey: true };
  const plain = await startBotWorld();
  expect(await plain.status()).toMatchObject({ apiKeySource: 'settings', whisperApiKeySource: 'inherited' });
  expect(await plain.configure({ clearApiKey: true })).toMatchObject({ apiKeySource: 'local', hasApiKey: true });
  expect(await plain.configure(remote)).toMatchObject({
    apiKeySource: '',
    hasApiKey: false,
    baseUrl: 'https://ai.example/v1',
  });
  expect((await plain.dev.call('POST', TEST)).status).toBe(503);
});

it('falls back to the keys of the environment', async () => {
  const { configure } = await startBotWorld({ aiApiKey: 'main-from-environment', aiWhisperApiKey: 'other' });
  expect(await configure({ clearApiKey: true })).toMatchObject({
    apiKeySource: 'env',
    apiKeyMasked: 'main…ment',
    whisperApiKeySource: 'env',
  });
});

it('refuses bad settings, and stores nothing of them', async () => {
  const { dev, status } = await startBotWorld();
  const before = await status();
  for (const bad of [
    { baseUrl: 'file:///etc' },
    { whisperBaseUrl: 'ai.example' },
    { ttsBaseUrl: 'https://user:password@ai.example' },
    { baseUrl: 'https://ai.example/v1?key=1' },
    { apiKey: 'two\nlines' },
    { ttsProvider: 'other' },
  ]) {
    expect((await dev.call('POST', CONFIG, { chatModel: 'changed', ...bad })).status).toBe(400);
  }
  expect(await status()).toEqual(before);
});

it.each([
  [{ failure: 'down' }, 'Нет связи с AI-провайдером'],
  [{ failure: 'nonsense' }, 'AI-провайдер прислал непонятный ответ'],
  [{ answer: '<think>Всё ещё думаю' }, 'AI-провайдер прислал непонятный ответ'],
  [{ failure: 'refusing' }, 'AI-провайдер отклонил запрос (400): Rejected for … Поздоровайся'],
])('keeps the reason of a failure until the next success: %o', async (behaviour, reason) => {
  const { dev, provider, status } = await startBotWorld();
  Object.assign(provider, behaviour);
  const { ok, error } = await dev.post(TEST);
  expect([ok, error]).toEqual([false, expect.stringContaining(reason)]);
  expect((await status()).lastError).toBe(error);
  Object.assign(provider, { failure: null, answer: 'Да' });
  await dev.post(TEST);
  expect((await status()).lastError).toBeUndefined();
});

it.each([
  ['7', 7000],
  [null, 4000],
])('asks once more after the pause that a provider at its limit wants: %s', async (retryAfter, delay) => {
  const { anna, provider, roomId, status } = await startBotWorld();
  const timers = vi.spyOn(globalThis, 'setTimeout');
  onTestFinished(() => timers.mockRestore());
  Object.assign(provider, { failure: 'limited', retryAfter });
  await anna.emit('voice:join', { roomId });
  await anna.post(`/api/voice-bot/${roomId}/join`);
  await anna.post(`/api/voice-bot/${roomId}/prompt`, { text: 'Ты тут?' });
  const pause = () => timers.mock.calls.find(([, ms]) => ms === delay);
  await eventually(pause).toBeDefined();
  provider.failure = null;
  pause()?.[0]();
  await eventually(() => payloadsOf(anna, 'voice-bot:speech')).toMatchObject([{ text: provider.answer }]);
  expect(provider.asked('chat')).toHaveLength(2);
  expect((await status()).lastError).toBeUndefined();
});

it('waits for no limit that lasts longer than an answer may take', async () => {
  const { anna, provider, roomId } = await startBotWorld();
  Object.assign(provider, { failure: 'limited', retryAfter: new Date(Date.now() + 3_600_000).toUTCString() });
  const { status, body } = await anna.call('POST', `/api/rooms/${roomId}/bots/generate-character`, { name: 'Ева' });
  expect([status, body.error]).toEqual([502, 'Исчерпан лимит запросов к AI-провайдеру (429)']);
  expect(provider.asked('chat')).toHaveLength(1);
});

it('gives up on a slow provider', async () => {
  const { dev, provider } = await startBotWorld({ aiTimeoutMs: 50 });
  provider.hold();
  expect(await dev.post(TEST)).toEqual({ ok: false, error: 'AI-провайдер не ответил вовремя' });
});

it('takes even a part of the key out of what the provider says', async () => {
  const { dev, provider, configure } = await startBotWorld();
  provider.answer = `Ключ «${AI_KEY.slice(0, 14)}***» устарел`;
  expect((await dev.post(TEST)).sample).toBe('Ключ … устарел');
  await configure({ apiKey: 'tiny' });
  expect((await dev.post(TEST)).error).toBe('AI-провайдер не принял ключ (401): Incorrect API key provided: …');
});

it('shows members no key that the provider passes off as a recognised phrase or an answer', async () => {
  const { anna, provider, roomId } = await startBotWorld();
  Object.assign(provider, { heard: `Неверный ключ ${AI_KEY}`, answer: `Ключ ${AI_KEY.slice(0, -2)}** устарел` });
  const bot = `/api/voice-bot/${roomId}`;
  await anna.emit('voice:join', { roomId });
  await anna.post(`${bot}/join`);
  await anna.post(`${bot}/utterance`, fileForm('audio', wavHeader(0)));
  const transcript = () => payloadsOf(anna, 'voice-bot:transcript').map(({ entry }) => entry.text);
  await eventually(transcript).toEqual(['Неверный ключ …', 'Ключ … устарел']);
});

it('lets clients upload sound only where somebody can read it', async () => {
  const { anna, roomId, configure, provider } = await startBotWorld();
  const deaf = AI_PROVIDER_PRESETS.find((preset) => !('whisperModel' in preset));
  for (const [changes, expected] of [
    [{}, true],
    [{ baseUrl: deaf?.baseUrl }, false],
    [{ whisperBaseUrl: provider.url }, true],
    [{ whisperModel: '' }, false],
  ] as const) {
    await configure(changes);
    expect((await anna.get(`/api/voice-bot/${roomId}/state`)).sttCapabilities.whisperConfigured).toBe(expected);
  }
});

it('spends the money of the developer on nobody without end, whatever they ask for', async () => {
  const { anna, boris, provider, roomId } = await startBotWorld();
  const describeHero = async (person: typeof anna, path: string) =>
    (await person.call('POST', `${path}/bots/generate-character`, { name: 'Шерлок' })).status;
  const path = `/api/rooms/${roomId}`;
  const statuses: number[] = [];
  for (let count = 0; count < 14; count += 1) {
    statuses.push(...(await Promise.all(Array.from({ length: 50 }, () => describeHero(anna, path)))));
  }
  expect(new Set(statuses)).toEqual(new Set([200, 429]));
  const asked = provider.asked('chat').length;
  expect(asked).toBeGreaterThanOrEqual(600);
  expect(asked).toBeLessThan(650);
  await anna.post(`/api/voice-bot/${roomId}/join`, { greet: true });
  await eventually(() => payloadsOf(anna, 'voice-bot:state').at(-1)?.status).toBe('speaking');
  expect(provider.asked('speech')).toEqual([]);

  expect(await describeHero(boris, `/api/rooms/${await makeGroup(boris)}`)).toBe(200);
});
