export interface VoiceQualityPreset {
  /** Bits per second. */
  bitrate: number;
  /** Sends next to nothing while nobody speaks. */
  dtx: boolean;
}

export const QUALITY_PRESETS = {
  studio: { bitrate: 96_000, dtx: false },
  balanced: { bitrate: 64_000, dtx: false },
  saver: { bitrate: 36_000, dtx: true },
} satisfies Record<string, VoiceQualityPreset>;

export type VoiceQuality = keyof typeof QUALITY_PRESETS;
