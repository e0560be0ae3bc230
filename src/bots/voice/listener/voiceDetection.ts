import { clamp } from '../../../core/tools/clamp';
import { VAD_SENSITIVITY } from './sensitivity';

/** The silence that ends a phrase: shorter pauses belong to it. */
export const SILENCE_TAIL_MS = 1350;
export const MAX_UTT_MS = 15_000;

/** Loud blocks in a row that begin a phrase: a single one is a click. */
const ONSET_BLOCKS = 2;
const BARGE_IN_BLOCKS = 5;
const NOISE_FLOOR = { initial: 4, min: 1.5, max: 28, adaptation: 0.06 };

export interface Recording {
  /** Begun by push-to-talk: silence doesn't end it. */
  isManual: boolean;
  startedAt: number;
  lastVoiceAt: number;
  /** How long the blocks with voice were, together. */
  activeSpeechMs: number;
  /** The last block had voice. */
  inActiveSpeech: boolean;
  lowestLevel: number;
}

export interface Detection {
  /** The level of the room while nobody speaks. */
  noiseFloor: number;
  onsetBlocks: number;
  bargeInBlocks: number;
  recording: Recording | null;
}

export interface HeardBlock {
  /** 0 to 100, from `measureVoiceLevel`. */
  level: number;
  now: number;
  durationMs: number;
  isEchoGuarded: boolean;
}

export interface DetectionSettings {
  sensitivity: number;
  bargeIn: boolean;
  /** False while the platform recognises speech: then only push-to-talk records. */
  startsByVoice: boolean;
}

/** A barge-in is a start while the bot speaks. */
export type DetectionEvent = { kind: 'start' | 'bargeIn' } | { kind: 'finish'; recording: Recording };

export interface DetectionStep {
  state: Detection;
  /** For the meter. */
  isSpeaking: boolean;
  event?: DetectionEvent;
}

export const initialDetection: Detection = {
  noiseFloor: NOISE_FLOOR.initial,
  onsetBlocks: 0,
  bargeInBlocks: 0,
  recording: null,
};

/** Forgets the phrase under way and keeps what was learnt about the room. */
export function resetDetection({ noiseFloor }: Detection): Detection {
  return { ...initialDetection, noiseFloor };
}

export function beginManually(state: Detection, now: number): Detection {
  return begin(state, now, { isManual: true, activeSpeechMs: 0 });
}

export function findThresholds(sensitivity: number, noiseFloor: number) {
  const { min, max } = VAD_SENSITIVITY;
  const margin = 20 - ((sensitivity - min) / (max - min)) * 14;
  const start = Math.min(60, noiseFloor + margin);
  return {
    start,
    /** Lower than the start, so that the quiet end of a word still counts. */
    hold: Math.max(noiseFloor + 2.5, 0.68 * start),
    /** Higher than what the loudspeaker leaks into the microphone. */
    bargeIn: clamp(1.9 * start, 26, 82),
    /** Anything quieter is the room. */
    noise: noiseFloor + 0.8 * margin,
  };
}

/** What one block of sound does to the detection. */
export function detectVoice(state: Detection, block: HeardBlock, settings: DetectionSettings): DetectionStep {
  const { level, isEchoGuarded } = block;
  const thresholds = findThresholds(settings.sensitivity, state.noiseFloor);
  if (state.recording) return continueRecording(state, state.recording, block, level >= thresholds.hold);

  const isSpeaking = level >= thresholds.start;
  const isOnset = settings.startsByVoice && !isEchoGuarded && isSpeaking;
  const isBargingIn = settings.startsByVoice && isEchoGuarded && settings.bargeIn && level >= thresholds.bargeIn;
  const next: Detection = {
    noiseFloor: !isEchoGuarded && level < thresholds.noise ? adaptFloor(state.noiseFloor, level) : state.noiseFloor,
    onsetBlocks: isOnset ? state.onsetBlocks + 1 : 0,
    bargeInBlocks: isBargingIn ? state.bargeInBlocks + 1 : 0,
    recording: null,
  };
  if (next.onsetBlocks < ONSET_BLOCKS && next.bargeInBlocks < BARGE_IN_BLOCKS) return { state: next, isSpeaking };

  return {
    state: begin(next, block.now, { isManual: false, activeSpeechMs: ONSET_BLOCKS * block.durationMs }),
    isSpeaking,
    event: { kind: isBargingIn ? 'bargeIn' : 'start' },
  };
}

function begin(state: Detection, now: number, how: Pick<Recording, 'isManual' | 'activeSpeechMs'>): Detection {
  const recording = { ...how, startedAt: now, lastVoiceAt: now, inActiveSpeech: true, lowestLevel: 100 };
  return { ...resetDetection(state), recording };
}

function continueRecording(state: Detection, before: Recording, block: HeardBlock, hasVoice: boolean): DetectionStep {
  const { now, durationMs } = block;
  const heard = { ...before, inActiveSpeech: hasVoice, lowestLevel: Math.min(before.lowestLevel, block.level) };
  const recording = hasVoice
    ? { ...heard, lastVoiceAt: now, activeSpeechMs: heard.activeSpeechMs + durationMs }
    : heard;
  const isSpeaking = hasVoice || before.inActiveSpeech;

  const hasFallenSilent = !recording.isManual && now - recording.lastVoiceAt >= SILENCE_TAIL_MS;
  if (hasFallenSilent || now - recording.startedAt >= MAX_UTT_MS) {
    const noiseFloor =
      hasFallenSilent || recording.isManual ? state.noiseFloor : raiseFloor(state.noiseFloor, recording);
    return { state: { ...initialDetection, noiseFloor }, isSpeaking, event: { kind: 'finish', recording } };
  }
  return { state: { ...state, recording }, isSpeaking };
}

/** People pause and fans don't: the quietest moment of a phrase that never ended is the level of the room. */
function raiseFloor(floor: number, { lowestLevel }: Recording): number {
  return clamp(lowestLevel, floor, NOISE_FLOOR.max);
}

function adaptFloor(floor: number, level: number): number {
  const { min, max, adaptation } = NOISE_FLOOR;
  return clamp(floor + adaptation * (level - floor), min, max);
}
