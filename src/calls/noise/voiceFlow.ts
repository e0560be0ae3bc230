import { FRAME_LENGTH } from './denoiser';
import { createSoundBuffer } from './soundBuffer';

const SCALE = 32_768;
/** A word's quiet end still belongs to it: 380 ms. */
const SPEECH_HOLD = 38;
const FRAMES_PER_REPORT = 5;
/** Parts of the way that the gate goes with each sample: open at once, closed unnoticed. */
const OPENING = 0.0016;
const CLOSING = 0.00025;

/** 10 ms of sound in the scale of 16-bit numbers, as the denoiser wants it. */
export type Frame = Float32Array<ArrayBuffer>;

export interface VoiceFlowOptions {
  /** Takes a frame away for cleaning. It comes back through `receive`, at once or later. */
  clean(frame: Frame): void;
  /** Every 50 ms: how likely there is a voice (0 to 1), and whether the gate is open for it. */
  onVoice?(probability: number, isSpeech: boolean): void;
}

export interface VoiceSettings {
  enabled: boolean;
  /** 0 to 1. */
  strength: number;
  muted: boolean;
}

export interface VoiceFlow {
  /** Answers a block from the microphone with as much clean sound, or with itself while there is none. */
  process(input: Float32Array | undefined, output: Float32Array): void;
  receive(frame: Frame, voice: number): void;
  /** Off until it is told otherwise. */
  change(settings: VoiceSettings): void;
  /** What comes now has nothing to do with the sound before. */
  reset(): void;
}

/**
 * The way of a voice through the noise suppression: cut into frames, cleaned elsewhere, gated, and joined again without a
 * seam. It runs on the audio thread, and allocates nothing while the sound runs.
 */
export function createVoiceFlow({ clean, onVoice }: VoiceFlowOptions): VoiceFlow {
  const cleaned = createSoundBuffer();
  let settings: VoiceSettings = { enabled: false, strength: 0, muted: false };
  const isCleaning = () => settings.enabled && !settings.muted && settings.strength > 0.01;

  /** Used again and again, so that nothing is allocated. */
  const spareFrames: Frame[] = [];
  let frame: Frame = new Float32Array(FRAME_LENGTH);
  let filled = 0;
  let offset = 0;

  let gain = 1;
  let steadyStrength = 0;
  let speechLeft = 0;
  let framesHeard = 0;

  function reset(): void {
    cleaned.clear();
    filled = 0;
    speechLeft = 0;
    gain = 1;
    steadyStrength = settings.strength;
  }

  /** Cheap microphones hum below everything that can be heard: their middle isn't zero. */
  function collect(input: Float32Array): void {
    for (const sample of input) {
      const scaled = Number.isFinite(sample) ? Math.min(1, Math.max(-1, sample)) * SCALE : 0;
      offset = offset * 0.996 + scaled * 0.004;
      frame[filled++] = Math.min(SCALE - 1, Math.max(1 - SCALE, scaled - offset));
      if (filled < FRAME_LENGTH) continue;

      const full = frame;
      frame = spareFrames.pop() ?? new Float32Array(FRAME_LENGTH);
      filled = 0;
      clean(full);
    }
  }

  function hearsSpeech(voice: number): boolean {
    if (voice >= 0.04 + 0.08 * settings.strength) speechLeft = SPEECH_HOLD;
    else if (speechLeft > 0) speechLeft--;
    return speechLeft > 0;
  }

  /** Lowers what the denoiser left over between the words. */
  function gate(sound: Frame, isSpeech: boolean): void {
    for (let i = 0; i < sound.length; i++) {
      steadyStrength += (settings.strength - steadyStrength) * 0.004;
      const target = isSpeech ? 1 : 1 - 0.55 * steadyStrength;
      gain += (target - gain) * (target > gain ? OPENING : CLOSING);
      sound[i] = Math.min(1, Math.max(-1, ((sound[i] ?? 0) / SCALE) * gain));
    }
  }

  return {
    process(input, output) {
      if (settings.muted || !input) {
        output.fill(0);
      } else if (isCleaning()) {
        collect(input);
        cleaned.play(input, output);
      } else {
        output.set(input);
      }
    },

    receive(sound, voice) {
      spareFrames.push(sound);
      if (!isCleaning()) return;
      const isSpeech = hearsSpeech(voice);
      gate(sound, isSpeech);
      cleaned.add(sound, !isSpeech);
      framesHeard = (framesHeard + 1) % FRAMES_PER_REPORT;
      if (framesHeard === 0) onVoice?.(voice, isSpeech);
    },

    change(changed) {
      const wasCleaning = isCleaning();
      settings = changed;
      // What waits is old by the time it would be played.
      if (isCleaning() !== wasCleaning) reset();
    },

    reset,
  };
}
