export const VOICE_BOT_LIMITS = { name: 32, traits: 400, transcript: 24 } as const;

export type VoiceBotStatus = 'speaking' | 'thinking' | 'listening';
export type VoiceGender = 'female' | 'male';

export interface VoiceBotConfig {
  name: string;
  traits: string;
  voiceId: string;
  /** "mention": it answers only phrases that contain its name. */
  responseMode: 'free' | 'mention';
  /** Talking over the bot stops it. */
  bargeIn: boolean;
}

export interface VoiceBotVoice {
  id: string;
  label: string;
  gender: VoiceGender;
  provider: 'edge' | 'piper';
  edgeAvailable?: boolean;
  localAvailable?: boolean;
}

export interface VoiceBotPreset {
  id: string;
  label: string;
  traits: string;
}

export interface VoiceBotTranscriptEntry {
  id: string;
  ts: number;
  senderName: string;
  text: string;
  isBot: boolean;
}

/** With any of these, clients upload sound. With none, they recognise speech themselves and send text. */
export interface SttCapabilities {
  whisperConfigured: boolean;
  localSttAvailable: boolean;
  fasterWhisperAvailable: boolean;
  voskAvailable: boolean;
  sttEngine: string;
}

export interface TtsCapabilities {
  ttsProvider: string;
  openaiConfigured: boolean;
  piperAvailable: boolean;
  edgeAvailable: boolean;
}

/** Always sent whole: the client replaces its copy. */
export interface VoiceBotState {
  roomId: string;
  /** The bot is in the call. */
  active: boolean;
  status: VoiceBotStatus;
  /** Absent until the first join. */
  config?: VoiceBotConfig;
  /** An empty list makes the client offer its own. The same goes for `presets`. */
  voices: VoiceBotVoice[];
  presets: VoiceBotPreset[];
  /** Oldest first. */
  transcript: VoiceBotTranscriptEntry[];
  serviceConfigured: boolean;
  sttCapabilities: SttCapabilities;
  ttsCapabilities: TtsCapabilities;
}

export interface VoiceBotSpeech {
  roomId: string;
  speechId: string;
  /** "" when there is no clip. */
  audioUrl: string;
  /** Each client speaks `text` itself. */
  fallbackClientTts: boolean;
  text: string;
  voiceGender: VoiceGender;
}

export interface VoiceBotEventsFromClient {
  'voice-bot:playback-ended': (payload: { roomId: string; speechId: string }) => void;
  'voice-bot:interrupt': (payload: { roomId: string }) => void;
}

export interface VoiceBotEventsToClient {
  'voice-bot:state': (state: VoiceBotState) => void;
  'voice-bot:transcript': (payload: { roomId: string; entry: VoiceBotTranscriptEntry }) => void;
  /** Only to those in the call: whoever gets it plays it. */
  'voice-bot:speech': (speech: VoiceBotSpeech) => void;
  'voice-bot:stop': (payload: { roomId: string }) => void;
}
