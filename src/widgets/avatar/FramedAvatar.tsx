import type { MouseEventHandler, ReactNode } from 'react';
import { classes } from '../kit/classes';
import { AvatarPicture } from './AvatarPicture';
import css from './FramedAvatar.module.css';
import { FrameLayer } from './FrameLayer';
import { getFramePreset } from './frames';
import { getInitials } from './initials';

/** Below this size frames use stronger lines and leave out what would be too small to see. */
const COMPACT_BELOW = 56;

export interface AvatarProps {
  /** A full address or a server path. */
  url?: string | null;
  name?: string | null;
  /** Side in px. */
  size?: number;
  /** The frame chosen in the profile. */
  frameId?: string | null;
  online?: boolean;
  /** Light of the theme, for avatars without a frame. */
  glow?: boolean;
  speaking?: boolean;
  /** Stands for the initials, as a room's sign does. */
  icon?: ReactNode;
}

interface FramedAvatarProps extends AvatarProps {
  /** Plays an animated picture. Only for a face that somebody looks at: a list would show a dozen at once. */
  moves?: boolean;
  /** Makes the avatar a button. */
  onClick?: MouseEventHandler;
  /** What the button does, read aloud and shown as its tooltip. */
  title?: string;
  className?: string;
  /** Badges, above everything else. */
  children?: ReactNode;
}

export function FramedAvatar({
  url,
  name,
  size = 48,
  frameId,
  online = false,
  glow = false,
  speaking = false,
  icon,
  moves = false,
  onClick,
  title,
  className = '',
  children,
}: FramedAvatarProps) {
  const { id: frame, tier } = getFramePreset(frameId);
  const dot = Math.max(8, Math.round(size * 0.24));
  const sign = icon || getInitials(name);

  const content = (
    <>
      <FrameLayer frameId={frame} compact={size < COMPACT_BELOW} glow={glow}>
        {/* The name stands beside it, or is the button's label, and would be heard twice. */}
        <span className={css.face} style={{ fontSize: Math.max(10, Math.round(size * 0.34)) }} aria-hidden="true">
          {url ? <AvatarPicture key={url} url={url} name={name ?? ''} moves={moves} fallback={sign} /> : sign}
        </span>
      </FrameLayer>
      {speaking && (
        <span
          className={`${css.speaking} ${frame === 'pixel-retro' ? css.square : ''}`}
          data-qel-speaking-ring="true"
          aria-hidden="true"
        />
      )}
      {online && <span className={css.online} style={{ width: dot, height: dot }} />}
      {children}
    </>
  );

  const box = {
    className: classes(css.avatar, tier !== 'simple' && css.ornate, tier === 'complex' && css.complex, className),
    style: { width: size, height: size },
    title,
  };
  return onClick ? (
    <button type="button" {...box} aria-label={title ?? name ?? undefined} onClick={onClick}>
      {content}
    </button>
  ) : (
    <span {...box}>{content}</span>
  );
}
