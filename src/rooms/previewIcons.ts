import { ChartNoAxesColumn, Image, Lock, type LucideIcon, Mic, Paperclip, Phone, Sparkles, Video } from 'lucide-react';

/** The emojis of a room's preview stay characters for copying and reading aloud, and are drawn as icons. */
export const PREVIEW_ICONS = {
  '📞': Phone,
  '📹': Video,
  '🎤': Mic,
  '📊': ChartNoAxesColumn,
  '✨': Sparkles,
  '🖼️': Image,
  '📎': Paperclip,
  '🔒': Lock,
} satisfies Record<string, LucideIcon>;

export type PreviewEmoji = keyof typeof PREVIEW_ICONS;
