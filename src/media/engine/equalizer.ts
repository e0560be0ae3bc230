/**
 * Fixed data for a five-band equaliser, with frequencies in hertz and gains in decibels. A
 * preset's gains belong to the bands by position, so adding, removing or reordering a band means
 * changing every preset too.
 */
export interface EqBand {
  frequency: number;
  label: string;
}

export interface EqPreset {
  id: string;
  label: string;
  /** Decibels, one for each band. */
  gains: readonly number[];
}

export const MAX_EQ_GAIN_DB = 12;

export const EQ_BANDS = [
  { frequency: 60, label: '60 Гц' },
  { frequency: 230, label: '230 Гц' },
  { frequency: 910, label: '910 Гц' },
  { frequency: 3600, label: '3.6 кГц' },
  { frequency: 14000, label: '14 кГц' },
] satisfies EqBand[];

export const EQ_PRESETS = [
  { id: 'flat', label: 'Flat', gains: [0, 0, 0, 0, 0] },
  { id: 'bass', label: 'Bass Boost', gains: [6, 4, 0, -1, 1] },
  { id: 'vocal', label: 'Vocal', gains: [-2, 1, 4, 3, 1] },
  { id: 'electronic', label: 'Electronic', gains: [5, 2, -1, 3, 5] },
  { id: 'acoustic', label: 'Acoustic', gains: [2, 1, 2, 2, 3] },
] satisfies EqPreset[];
