import {
  VOICE_BOT_LIMITS,
  type VoiceBotConfig,
  type VoiceBotState,
  type VoiceBotTranscriptEntry,
} from '../../../../protocol/bots/voiceBot';
import { isOnAir, type VoiceEngineState } from '../../../calls/session/callState';
import type { ListeningMode } from '../listener/VoiceBotListener';

export type BotAction = 'join' | 'leave' | 'config' | 'prompt' | 'clear';
export type ListeningEngine = ListeningMode | 'idle';

/** What this device knows of one room's bot. It is reset when the room changes. */
export interface BotSessionState {
  roomId: string | null;
  state: VoiceBotState | null;
  loading: boolean;
  busy: BotAction | null;
  error: string | null;
  listeningEngine: ListeningEngine;
  isRecordingUtterance: boolean;
}

export const withoutRoom: BotSessionState = {
  roomId: null,
  state: null,
  loading: false,
  busy: null,
  error: null,
  listeningEngine: 'idle',
  isRecordingUtterance: false,
};

/** What somebody has typed for a room's bot and not sent yet. It lives as long as the room. */
export interface BotDraft {
  prompt?: string;
  /** Only the fields that were edited. */
  settings?: Partial<VoiceBotConfig>;
}

/** The microphone goes only to a bot that is in this very call. */
export function chooseListeningEngine(state: VoiceBotState | null, call: VoiceEngineState): ListeningEngine {
  if (!state?.active || state.roomId !== call.roomId || !isOnAir(call) || call.muted) return 'idle';
  const { whisperConfigured, localSttAvailable, fasterWhisperAvailable, voskAvailable } = state.sttCapabilities;
  return whisperConfigured || localSttAvailable || fasterWhisperAvailable || voskAvailable ? 'server' : 'browser';
}

export function appendEntry(state: VoiceBotState, entry: VoiceBotTranscriptEntry): VoiceBotState {
  if (state.transcript.some(({ id }) => id === entry.id)) return state;
  return { ...state, transcript: [...state.transcript, entry].slice(-VOICE_BOT_LIMITS.transcript) };
}
