/*
 * Shows whose profile it is: a framed avatar, the name with an optional tag, the username as a
 * copy button and a line of presence, then the caller's children. `style` gives the position class
 * and the frame, and a few frames also add a margin around the avatar. Clicks go out through
 * `actions`, while the presence text comes from `presenceOf`.
 */
import { Camera, Check, Copy, Shield } from 'lucide-react';
import type { ReactNode } from 'react';
import type { KnownUser } from '../../people/completeUser';
import { FramedAvatar } from '../../widgets/avatar/FramedAvatar';
import { OneLine } from '../../widgets/format/OneLine';
import { formatLastSeen } from '../../widgets/format/times';
import { classes } from '../../widgets/kit/classes';
import { Icon } from '../../widgets/kit/Icon';
import { Tag } from '../../widgets/kit/Tag';
import { readPicturePath } from '../style/picturePath';
import type { ProfileStyle } from '../style/profileStyle';
import css from './CardIdentity.module.css';
import type { IdentityActions } from './cardProps';
import { GlassButton } from './GlassButton';

/** Frames that reach beyond the circle keep this many px more from the card's edge. */
const FRAME_MARGINS = new Map([
  ['angel-wings', 6],
  ['devil-horns', 4],
  ['neon-cat-ears', 4],
  ['cosmic-diamond', 4],
]);

interface CardIdentityProps {
  user: KnownUser;
  style: ProfileStyle;
  /**
   * Besides allowing the camera button, this replaces the presence text and drops its online
   * class.
   */
  editable: boolean;
  /**
   * Adds a class and shrinks the avatar from 104 to 86.
   */
  compact: boolean;
  actions: IdentityActions;
  /** Stands under the presence line. */
  children: ReactNode;
}

/** Avatar, name, username and presence. */
export function CardIdentity({ user, style, editable, compact, actions, children }: CardIdentityProps) {
  const { copiedUsername, uploadingAvatar, onCopyUsername, onAvatarClick, onPickAvatar } = actions;
  // Both the drawn picture and the permission to open it come from this path, so an avatar that
  // can't be read isn't clickable either.
  const avatarPath = readPicturePath(user.avatarUrl);
  // Undefined without a path or without a callback; the avatar then gets neither title nor click
  // handler.
  const openAvatar = avatarPath ? onAvatarClick : undefined;

  // React writes a numeric margin in px, so `devil-horns` gets 4px on both sides. A frame missing
  // from the map gives undefined, and no margin is set.
  return (
    <div
      className={classes(css.identity, css[style.avatarPosition], compact && css.compact)}
      data-qel-avatar-position={style.avatarPosition}
    >
      <div className={css.avatar} style={{ marginInline: FRAME_MARGINS.get(style.frameId) }}>
        <FramedAvatar
          url={avatarPath}
          name={user.displayName}
          size={compact ? 86 : 104}
          frameId={style.frameId}
          online={user.online}
          glow
          moves
          title={openAvatar && 'Открыть фото профиля'}
          onClick={openAvatar}
        />
        {editable && onPickAvatar && (
          <GlassButton
            icon={Camera}
            title="Сменить аватарку (Фото или GIF)"
            className={css.camera}
            disabled={uploadingAvatar}
            onClick={onPickAvatar}
          />
        )}
      </div>
      <div className={css.texts}>
        <h2 className={css.name}>
          <OneLine text={user.displayName} />
          {user.isDev && (
            <Tag>
              <Icon of={Shield} size={12} className={css.shield} />
              DEV
            </Tag>
          )}
        </h2>
        <p className={css.line}>
          <button type="button" title="Скопировать @username" className={css.username} onClick={onCopyUsername}>
            <OneLine text={`@${user.username}`} />
            <Icon of={copiedUsername ? Check : Copy} size={12} className={copiedUsername ? css.copied : undefined} />
          </button>
          <span className={css.presence}>
            • <span className={user.online && !editable ? css.online : undefined}>{presenceOf(user, editable)}</span>
          </span>
        </p>
        {children}
      </div>
    </div>
  );
}

/**
 * Text of the presence line, where the first match wins. While editing it is a fixed text, even
 * for somebody online. Otherwise being online comes before `lastSeen`, so an old time isn't shown
 * for a person who is here now.
 */
function presenceOf({ online, lastSeen }: KnownUser, editable: boolean): string {
  if (editable) return 'Ваш профиль в QEL';
  if (online) return 'В сети';
  // Without a known time the text is neutral and says nothing about presence.
  return lastSeen ? formatLastSeen(lastSeen, false) : 'Пользователь QEL';
}
