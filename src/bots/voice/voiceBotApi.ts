/*
 * Turns what can be done with a room's voice bot into requests to the server, each with the
 * sentence to show if it fails. All of them pass through `send`, and those that change the bot go
 * on through `change`, which normalises the state found in the reply. Utterances, prompts and
 * interruptions drop the reply, so their callers learn only of success or failure. Nothing is kept
 * between calls.
 */
import { normalizeVoiceBotState, type VoiceBotConfig } from '../../../protocol/bots/voiceBot';
import type { RequestServer } from '../../core/server/requests';
import { type BotRequest, requestBot } from '../botRequests';
import type { VoiceBotUtterance } from './listener/VoiceBotListener';

export type VoiceBotApi = ReturnType<typeof createVoiceBotApi>;

/** The requests for a room's voice bot. Those that give a state give null when the reply has none. */
export function createVoiceBotApi(server: RequestServer) {
  // Encoding keeps the room's id within one segment of the path: "a/b c" becomes "a%2Fb%20c".
  const send = (roomId: string, action: string, request: BotRequest) =>
    requestBot(server, `/api/voice-bot/${encodeURIComponent(roomId)}/${action}`, request);
  const change = async (roomId: string, action: string, request: BotRequest) =>
    normalizeVoiceBotState((await send(roomId, action, request)).state);

  return {
    // Here the reply is the state itself, not an object with a `state` field, so `change` would
    // not find it.
    fetchVoiceBotState: async (roomId: string) =>
      normalizeVoiceBotState(await send(roomId, 'state', { fallback: 'Не удалось получить статус голосового бота' })),

    joinVoiceBot: (roomId: string, config: VoiceBotConfig, greet = true) =>
      change(roomId, 'join', { body: { config, greet }, fallback: 'Не удалось позвать голосового бота в звонок' }),

    leaveVoiceBot: (roomId: string) =>
      change(roomId, 'leave', { body: {}, fallback: 'Не удалось отключить голосового бота' }),

    // Takes only the fields to change and sends them as the body itself, not under `config` as
    // when joining.
    updateVoiceBotConfig: (roomId: string, config: Partial<VoiceBotConfig>) =>
      change(roomId, 'config', {
        method: 'PATCH',
        body: config,
        fallback: 'Не удалось обновить настройки голосового бота',
      }),

    clearVoiceBotMemory: (roomId: string) =>
      change(roomId, 'clear-memory', { body: {}, fallback: 'Не удалось очистить историю диалога бота' }),

    async sendVoiceBotUtterance(roomId: string, utterance: VoiceBotUtterance): Promise<void> {
      await send(roomId, 'utterance', packUtterance(utterance));
    },

    async sendVoiceBotPrompt(roomId: string, text: string): Promise<void> {
      await send(roomId, 'prompt', { body: { text }, fallback: 'Ошибка отправки текстового обращения боту' });
    },

    async interruptVoiceBot(roomId: string): Promise<void> {
      await send(roomId, 'interrupt', { body: {}, fallback: 'Не удалось остановить речь бота' });
    },
  };
}

/**
 * A missing or zero-byte sound is sent as JSON with the transcript alone, even an empty one.
 * Otherwise a form carries the sound, and the transcript only if it has text.
 */
function packUtterance({ audioBlob, clientTranscript = '' }: VoiceBotUtterance): BotRequest {
  if (!audioBlob?.size) return { body: { clientTranscript }, fallback: 'Ошибка отправки распознанной фразы' };
  const form = new FormData();
  form.append('audio', audioBlob, nameAudio(audioBlob.type));
  if (clientTranscript) form.append('clientTranscript', clientTranscript);
  return { body: form, fallback: 'Ошибка отправки голосовой фразы' };
}

/** Speech recognisers judge a sound by its file name. */
function nameAudio(type: string): string {
  // Searches within the type because it may carry parameters: "audio/ogg;codecs=opus" gives
  // "utterance.ogg". An empty or unknown type counts as WebM.
  if (type.includes('ogg')) return 'utterance.ogg';
  if (type.includes('mp4')) return 'utterance.m4a';
  return type.includes('wav') ? 'speech.wav' : 'utterance.webm';
}
