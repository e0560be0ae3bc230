import type { Frame, VoiceSettings } from './voiceFlow';

/** What the page, the audio thread and the noise worker tell each other. */

export type PageToWorker = { type: 'ATTACH_PORT'; port: MessagePort };
export type WorkerToPage = { type: 'READY'; ok: boolean };

export type PageToProcessor =
  | { type: 'ATTACH_WORKER_PORT'; port: MessagePort }
  /** Somebody listens to "VAD". Until then it isn't posted. */
  | { type: 'REPORT_VAD' }
  | { type: 'SETTINGS'; settings: VoiceSettings }
  /** Another microphone follows. */
  | { type: 'RESET_MIC' }
  | { type: 'DESTROY' };
export type ProcessorToPage = { type: 'VAD'; vad: number; inSpeech: boolean };

export type ProcessorToWorker = { type: 'FRAME'; frame: Frame } | { type: 'RESET' };
export type WorkerToProcessor = { type: 'DENOISED'; frame: Frame; vad: number };
