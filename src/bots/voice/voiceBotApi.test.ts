/*
 * Checks what the voice bot's requests send and what their callers get back, with the scene's
 * server answered by hand. Each test starts a call without awaiting it, finds its request and then
 * answers it. This works only while everything up to fetch runs synchronously: an await before it
 * would make `request` throw.
 */
import { expect, it, vi } from 'vitest';
import { createBotScene } from './testing/botScene';
import { createVoiceBotApi } from './voiceBotApi';

function setUp() {
  const scene = createBotScene();
  return { ...scene, api: createVoiceBotApi(scene.server) };
}

// The server's own sentence wins; an empty or unreadable one gives way to the action's fallback. A
// page of HTML with status 200 counts as no connection.
it.each([
  [401, { error: 'Нужен вход' }, 'Нужен вход'],
  [500, { error: '' }, 'Не удалось отключить голосового бота'],
  [502, '<html>Bad Gateway', 'Не удалось отключить голосового бота'],
  [200, '<html>Wi-Fi', 'Нет связи с сервером'],
])('fails on %i %j with a sentence, and nobody is signed out', async (status, body, text) => {
  const { api, request, server } = setUp();
  const signOut = vi.fn();
  server.onUnauthorized(signOut);

  // Attached before the answer, or the rejection would arrive with nobody handling it and Vitest
  // would report an error.
  const failure = expect(api.leaveVoiceBot('a/b c')).rejects.toThrow(text);
  const sent = request('/api/voice-bot/a%2Fb%20c/leave');
  await sent.answer(body, status);

  await failure;
  expect(new Headers(sent.init.headers).get('Authorization')).toBe('Bearer token');
  expect(signOut).not.toHaveBeenCalled();
});

it.each([
  ['audio/wav', 'speech.wav'],
  ['audio/ogg;codecs=opus', 'utterance.ogg'],
  ['audio/mp4', 'utterance.m4a'],
  ['', 'utterance.webm'],
])('uploads sound of the type "%s" as %s', async (type, name) => {
  const { api, request } = setUp();
  void api.sendVoiceBotUtterance('kitchen', { audioBlob: new Blob(['sound'], { type }), clientTranscript: 'да' });

  const { init, answer } = request('utterance');
  expect(Object.fromEntries(init.body as FormData)).toMatchObject({ audio: { name }, clientTranscript: 'да' });
  // The platform must set this header itself, since it alone knows the boundary between the form's
  // parts.
  expect(new Headers(init.headers).has('Content-Type')).toBe(false);
  await answer({});
});

it('sends text when the sound is empty', async () => {
  const { api, request } = setUp();
  void api.sendVoiceBotUtterance('kitchen', { audioBlob: new Blob([]), clientTranscript: 'да' });
  expect(request('utterance').init.body).toBe('{"clientTranscript":"да"}');
  await request('utterance').answer({});
});

it('makes a sound state of whatever a server sends', async () => {
  const { api, request } = setUp();
  const state = api.fetchVoiceBotState('kitchen');
  // The null entry is dropped, while the other survives with its time reset to 0 and its text
  // emptied.
  const transcript = [null, { id: 'a', ts: 1e99, text: {} }];
  await request('state').answer({ roomId: 'kitchen', status: 'idle', config: 7, voices: 'none', transcript });

  expect(await state).toMatchObject({
    status: 'listening',
    config: undefined,
    voices: [],
    transcript: [{ id: 'a', ts: 0, text: '' }],
    sttCapabilities: { whisperConfigured: false },
  });
});
