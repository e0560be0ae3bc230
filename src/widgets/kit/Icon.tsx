import type { LucideIcon } from 'lucide-react';

/** Lines get stronger as icons get smaller, so that all look equally heavy. */
const STROKES = { 12: 2.6, 14: 3, 16: 2.2, 20: 1.9, 24: 1.75, 36: 1.5 } as const;

interface IconProps {
  of: LucideIcon;
  size?: keyof typeof STROKES;
  /** Filled with the text's colour, as play and pause are. */
  solid?: boolean;
  className?: string;
}

/** A line icon. It is silent for screen readers: the control around it has the label. */
export function Icon({ of: Drawing, size = 24, solid, className }: IconProps) {
  return (
    <Drawing
      size={size}
      strokeWidth={STROKES[size]}
      fill={solid ? 'currentColor' : 'none'}
      className={className}
      style={{ flex: 'none' }}
      aria-hidden="true"
    />
  );
}
