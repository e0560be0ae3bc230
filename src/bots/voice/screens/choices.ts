/*
 * Supplies the starting values and the lists the settings form falls back on when the state brings
 * none. The form reads the lists, and fillForm takes the default name, the default voice and the
 * traits of the first preset from here, so the order of the presets matters.
 */
import type { VoiceBotPreset, VoiceBotVoice } from '../../../../protocol/bots/voiceBot';

/**
 * Serves as the placeholder too, and replaces a name that is blank when it is sent.
 */
export const DEFAULT_BOT_NAME = 'Вера';
/**
 * Has to be an id from DEFAULT_VOICES, or the form would show the bare id beside that list.
 */
export const DEFAULT_VOICE_ID = 'svetlana';

/**
 * Spread into the neural voices below. Their labels already name the engine, as the Piper ones do,
 * so labelVoice leaves them unchanged.
 */
const edge = { provider: 'edge', edgeAvailable: true } as const;

/** Offered when the server names no voices. */
export const DEFAULT_VOICES: VoiceBotVoice[] = [
  { id: 'svetlana', label: 'Светлана (нейросеть, живой женский)', gender: 'female', ...edge },
  { id: 'dmitry', label: 'Дмитрий (нейросеть, живой мужской)', gender: 'male', ...edge },
  { id: 'svetlana_lively', label: 'Светлана живая (нейросеть, энергичный)', gender: 'female', ...edge },
  { id: 'dmitry_calm', label: 'Дмитрий спокойный (нейросеть, мягкий)', gender: 'male', ...edge },
  { id: 'irina', label: 'Ирина (Piper, женский)', gender: 'female', provider: 'piper' },
  { id: 'dmitri', label: 'Дмитрий (Piper, мужской)', gender: 'male', provider: 'piper' },
  { id: 'denis', label: 'Денис (Piper, мужской)', gender: 'male', provider: 'piper' },
  { id: 'ruslan', label: 'Руслан (Piper, глубокий мужской)', gender: 'male', provider: 'piper' },
];

/** Offered when the server names no presets. A new bot starts with the first. */
export const FALLBACK_PRESETS = [
  {
    id: 'friend',
    label: 'Свой человек',
    traits:
      'Дружелюбный, живой собеседник на равных, общается на «ты», поддерживает любую тему с лёгким чувством юмора.',
  },
  {
    id: 'joker',
    label: 'Весельчак',
    traits: 'Остроумный, находчивый участник компании, любит добрые шутки и иронию, но отвечает по делу.',
  },
  {
    id: 'assistant',
    label: 'Умный помощник',
    traits:
      'Эрудированный и чёткий собеседник, помогает разобраться с вопросами, фактами, идеями и спорами кратко и понятно.',
  },
  {
    id: 'host',
    label: 'Ведущий',
    traits:
      'Харизматичный ведущий голосовой комнаты: держит ритм беседы, задаёт интересные вопросы и вовлекает участников.',
  },
] as const satisfies VoiceBotPreset[];
