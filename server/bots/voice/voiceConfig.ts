/*
 * Reads, checks and stores the config of a room's voice bot. Settings sent by a client are laid
 * over the earlier config, or over the starting one, and the result is sealed as JSON into one row
 * per room. Loading opens that row and fills the gaps from the starting config.
 */
import { VOICE_BOT_LIMITS, type VoiceBotConfig, type VoiceGender } from '../../../protocol/bots/voiceBot';
import type { Server } from '../../base/context';
import type { Fields } from '../../base/fields';
import { badRequest } from '../../base/refusal';
import { oneLine } from '../dialogue';

const MAX_ID_LENGTH = 64;

/** Of the voices that clients offer. */
const MALE_VOICES = ['dmitry', 'dmitry_calm', 'dmitri', 'denis', 'ruslan'];

const STARTING_CONFIG: VoiceBotConfig = {
  name: 'Вера',
  traits: '',
  voiceId: 'svetlana',
  responseMode: 'free',
  bargeIn: true,
};

export function createVoiceConfigTable({ database }: Server): void {
  database.migrate('voiceBots', [
    'CREATE TABLE voiceBots (roomId TEXT PRIMARY KEY REFERENCES rooms ON DELETE CASCADE, sealedConfig TEXT NOT NULL)',
  ]);
}

/** None before somebody has called the bot into this room's call. */
export function loadVoiceConfig({ database, vault }: Server, roomId: string): VoiceBotConfig | undefined {
  const row = database.get<{ sealedConfig: string }>('SELECT sealedConfig FROM voiceBots WHERE roomId = ?', roomId);
  const json = row && vault.open(row.sealedConfig);
  // Stored fields win over the starting ones, so a row that lacks a field still gives a whole
  // config.
  return json ? { ...STARTING_CONFIG, ...JSON.parse(json) } : undefined;
}

export function storeVoiceConfig({ database, vault }: Server, roomId: string, config: VoiceBotConfig): void {
  // The room id is the primary key, so a second store replaces the row.
  database.run('INSERT OR REPLACE INTO voiceBots VALUES (?, ?)', roomId, vault.seal(JSON.stringify(config)));
}

/**
 * An id outside the list counts as female: 'denis' gives 'male', 'svetlana' and unknown ids give
 * 'female'.
 */
export const genderOf = (voiceId: string): VoiceGender => (MALE_VOICES.includes(voiceId) ? 'male' : 'female');

/** What was sent, laid over the config so far. */
export function readVoiceConfig(sent: Fields, before = STARTING_CONFIG): VoiceBotConfig {
  const responseMode = sent.text('responseMode', MAX_ID_LENGTH) || before.responseMode;
  if (responseMode !== 'free' && responseMode !== 'mention') throw badRequest();
  const traits = sent.text('traits', VOICE_BOT_LIMITS.traits, 'Слишком длинное описание характера').trim();
  // An empty name or voiceId keeps the earlier value, but empty traits that were sent do clear
  // them. Fields not named here are dropped.
  return {
    name: oneLine(sent.text('name', VOICE_BOT_LIMITS.name, 'Слишком длинное имя бота')) || before.name,
    traits: sent.has('traits') ? traits : before.traits,
    voiceId: sent.text('voiceId', MAX_ID_LENGTH) || before.voiceId,
    responseMode,
    bargeIn: sent.has('bargeIn') ? sent.flag('bargeIn') : before.bargeIn,
  };
}
