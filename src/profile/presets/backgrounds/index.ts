import { GRADIENT_BACKGROUNDS } from './gradients';
import type { ProfileBackground } from './makers';
import { PATTERN_BACKGROUNDS } from './patterns';
import { SOLID_BACKGROUNDS } from './solids';

export type { ProfileBackground };

/** The list opens with a few rows of each kind; the rest follow, kind by kind. */
export const PROFILE_BACKGROUNDS = [
  SOLID_BACKGROUNDS[0],
  ...SOLID_BACKGROUNDS.slice(1, 6),
  ...GRADIENT_BACKGROUNDS.slice(0, 7),
  ...PATTERN_BACKGROUNDS.slice(0, 8),
  ...SOLID_BACKGROUNDS.slice(6),
  ...GRADIENT_BACKGROUNDS.slice(7),
  ...PATTERN_BACKGROUNDS.slice(8),
] as const satisfies readonly ProfileBackground[];
