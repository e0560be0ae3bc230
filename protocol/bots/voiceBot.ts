/*
 * Defines what server and client exchange about a voice bot in a call, and turns unknown input
 * into complete values of these types. Each exported normaliser first looks for the id without
 * which its value is useless and gives null if it is missing; the other fields fall back to
 * defaults instead of failing the whole. Nested lists go through the same kind of check entry by
 * entry, where null becomes an empty array that `flatMap` drops.
 */
import { readList, readName, readRecord, readText, readTime } from '../untrusted';

/**
 * `transcript` is a number of entries, and the newest are the ones kept.
 */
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
  /** Absent for one that this client doesn't know. */
  provider?: 'edge' | 'piper';
  /**
   * Optional in the type, yet `normalizeVoice` fills in both flags, with false for a missing one.
   */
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
  /**
   * Free text, unlike a voice's `provider`, which is narrowed to the two known names.
   */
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
  /**
   * Lets "voice-bot:playback-ended" say which speech has finished. "voice-bot:interrupt" carries
   * only the room.
   */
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

/**
 * A state brings the whole transcript, "voice-bot:transcript" a single entry.
 */
export interface VoiceBotEventsToClient {
  'voice-bot:state': (state: VoiceBotState) => void;
  'voice-bot:transcript': (payload: { roomId: string; entry: VoiceBotTranscriptEntry }) => void;
  /** Only to those in the call: whoever gets it plays it. */
  'voice-bot:speech': (speech: VoiceBotSpeech) => void;
  'voice-bot:stop': (payload: { roomId: string }) => void;
}

/** Null for anything that names no room. */
export function normalizeVoiceBotState(input: unknown): VoiceBotState | null {
  const state = readRecord(input);
  const roomId = readText(state?.roomId);
  // `roomId` is already "" when the input is no record; testing `state` as well lets the compiler
  // rule out null below.
  if (!state || !roomId) return null;
  // A missing block reads as all false, which by the rule of `SttCapabilities` leaves recognition
  // to the clients.
  const stt = readRecord(state.sttCapabilities) ?? {};
  const tts = readRecord(state.ttsCapabilities) ?? {};
  // The transcript is cut before its entries are checked: of 30 the last 24 are taken, and if two
  // of those have no id, 22 remain and no older ones fill the gap. An unknown status becomes
  // "listening". The flags made with `Boolean` accept any truthy value, so 1 counts as true, and
  // so does the text "false".
  return {
    roomId,
    active: Boolean(state.active),
    status: state.status === 'speaking' || state.status === 'thinking' ? state.status : 'listening',
    config: normalizeConfig(state.config),
    voices: readList(state.voices).flatMap((voice) => normalizeVoice(voice) ?? []),
    presets: readList(state.presets).flatMap((preset) => normalizePreset(preset) ?? []),
    transcript: readList(state.transcript)
      .slice(-VOICE_BOT_LIMITS.transcript)
      .flatMap((entry) => normalizeTranscriptEntry(entry) ?? []),
    // Only a clear "no" disables the join button.
    serviceConfigured: state.serviceConfigured !== false,
    sttCapabilities: {
      whisperConfigured: Boolean(stt.whisperConfigured),
      localSttAvailable: Boolean(stt.localSttAvailable),
      fasterWhisperAvailable: Boolean(stt.fasterWhisperAvailable),
      voskAvailable: Boolean(stt.voskAvailable),
      sttEngine: readText(stt.sttEngine),
    },
    ttsCapabilities: {
      ttsProvider: readText(tts.ttsProvider),
      openaiConfigured: Boolean(tts.openaiConfigured),
      piperAvailable: Boolean(tts.piperAvailable),
      edgeAvailable: Boolean(tts.edgeAvailable),
    },
  };
}

/**
 * Checks one entry, whether it stands in a state's transcript or comes alone. An unreadable time
 * becomes 0 and doesn't cost the entry its text.
 */
export function normalizeTranscriptEntry(input: unknown): VoiceBotTranscriptEntry | null {
  const entry = readRecord(input);
  const id = readText(entry?.id);
  if (!entry || !id) return null;
  return {
    id,
    ts: readTime(entry.ts) ?? 0,
    senderName: readName(entry.senderName),
    text: readText(entry.text),
    isBot: Boolean(entry.isBot),
  };
}

/**
 * Only the room is required. A speech without an id or a clip still passes, with "" in those
 * fields, so callers must be ready for both.
 */
export function normalizeVoiceBotSpeech(input: unknown): VoiceBotSpeech | null {
  const speech = readRecord(input);
  const roomId = readText(speech?.roomId);
  if (!speech || !roomId) return null;
  return {
    roomId,
    speechId: readText(speech.speechId),
    audioUrl: readText(speech.audioUrl),
    fallbackClientTts: Boolean(speech.fallbackClientTts),
    text: readText(speech.text),
    voiceGender: readGender(speech.voiceGender),
  };
}

/**
 * Undefined, not null, because `config` is an optional field. Any record yields a config: an empty
 * one gives blank texts, the mode "free" and no barge-in.
 */
function normalizeConfig(input: unknown): VoiceBotConfig | undefined {
  const config = readRecord(input);
  if (!config) return undefined;
  return {
    name: readName(config.name),
    traits: readText(config.traits),
    voiceId: readText(config.voiceId),
    responseMode: config.responseMode === 'mention' ? 'mention' : 'free',
    bargeIn: Boolean(config.bargeIn),
  };
}

/**
 * A voice needs only its id, which also serves as the label if that is empty. An unknown provider
 * is left undefined and the voice stays in the list.
 */
function normalizeVoice(input: unknown): VoiceBotVoice | null {
  const voice = readRecord(input);
  const id = readText(voice?.id);
  if (!voice || !id) return null;
  return {
    id,
    label: readText(voice.label) || id,
    gender: readGender(voice.gender),
    provider: voice.provider === 'edge' || voice.provider === 'piper' ? voice.provider : undefined,
    edgeAvailable: Boolean(voice.edgeAvailable),
    localAvailable: Boolean(voice.localAvailable),
  };
}

/**
 * The same rule as for voices: no id, no preset. Empty traits are allowed.
 */
function normalizePreset(input: unknown): VoiceBotPreset | null {
  const preset = readRecord(input);
  const id = readText(preset?.id);
  return preset && id ? { id, label: readText(preset.label) || id, traits: readText(preset.traits) } : null;
}

/**
 * Anything but exactly "male" gives "female", so voices and speeches have a gender even when the
 * input names none.
 */
function readGender(input: unknown): VoiceGender {
  return input === 'male' ? 'male' : 'female';
}
