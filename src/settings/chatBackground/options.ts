/*
 * Defines the background's options, their defaults and the numbers they are drawn with, and ties
 * them to one storage key. Stored values pass through `normalizeChatBgSettings`, so old or damaged
 * ones can't bring in an unknown option.
 */
import { browserStorage } from '../../core/native/storage';
import { json, storedValue } from '../../core/tools/storedValue';

export const DEVICE_CHAT_BG_SETTINGS_KEY = 'qel_device_chat_bg_settings';

/** How much black lies over the picture. */
export const CHAT_BG_DIM_OPACITY = { none: 0, light: 0.25, medium: 0.45, dark: 0.68 } as const;
/**
 * With 0 the layer sets no filter at all.
 */
export const CHAT_BG_BLUR_PX = { none: 0, soft: 4, strong: 10 } as const;

/**
 * Each name needs its entry in `CHAT_BG_DIM_OPACITY`, as each blur does in `CHAT_BG_BLUR_PX`.
 */
const VALID_DIMS = ['none', 'light', 'medium', 'dark'] as const;
const VALID_BLURS = ['none', 'soft', 'strong'] as const;
/** Filled and cropped, whole, or as tiles. */
const VALID_FITS = ['cover', 'contain', 'repeat'] as const;

export interface ChatBgSettings {
  dim: (typeof VALID_DIMS)[number];
  blur: (typeof VALID_BLURS)[number];
  fit: (typeof VALID_FITS)[number];
}

export const DEFAULT_CHAT_BG_SETTINGS: ChatBgSettings = { dim: 'medium', blur: 'none', fit: 'cover' };

/**
 * Accepts anything, `null` too, and judges each field alone: `{ dim: 'ultra', blur: 'soft' }`
 * keeps its blur and gets `medium` and `cover`.
 */
export function normalizeChatBgSettings(stored: unknown): ChatBgSettings {
  const { dim, blur, fit } = (stored ?? {}) as Partial<ChatBgSettings>;
  return {
    dim: VALID_DIMS.find((value) => value === dim) ?? DEFAULT_CHAT_BG_SETTINGS.dim,
    blur: VALID_BLURS.find((value) => value === blur) ?? DEFAULT_CHAT_BG_SETTINGS.blur,
    fit: VALID_FITS.find((value) => value === fit) ?? DEFAULT_CHAT_BG_SETTINGS.fit,
  };
}

export const storedChatBgSettings = storedValue({
  storage: browserStorage,
  key: DEVICE_CHAT_BG_SETTINGS_KEY,
  form: json(normalizeChatBgSettings),
  otherwise: DEFAULT_CHAT_BG_SETTINGS,
});
