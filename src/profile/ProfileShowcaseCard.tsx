/*
 * Draws a person's avatar, name, username, presence and optional status, with the caller's
 * children last. It holds no state and copies nothing itself: clicks go to the caller's callbacks,
 * and the tick stays for as long as the caller passes `copiedUsername` as true.
 */
import { Check, Copy } from 'lucide-react';
import type { ReactNode } from 'react';
import { excerpt } from '../core/excerpt';
import type { KnownUser } from '../people/completeUser';
import { FramedAvatar } from '../widgets/avatar/FramedAvatar';
import { LongText } from '../widgets/format/LongText';
import { Icon } from '../widgets/kit/Icon';
import { Tag } from '../widgets/kit/Tag';
import css from './ProfileShowcaseCard.module.css';

interface ProfileShowcaseCardProps {
  user: KnownUser;
  /** Shows a tick beside the username. */
  copiedUsername?: boolean;
  /**
   * The button passes its click event to this, so a callback with an optional first argument would
   * receive that event.
   */
  onCopyUsername: () => void;
  /** Called only for a user who has a picture. */
  onAvatarClick: () => void;
  /** The caller's actions, under the status. */
  children?: ReactNode;
}

/** Picture, name and status of a person. */
export function ProfileShowcaseCard({
  user,
  copiedUsername,
  onCopyUsername,
  onAvatarClick,
  children,
}: ProfileShowcaseCardProps) {
  // The avatar's title and click handler both depend on a truthy `avatarUrl`, so an avatar without
  // a picture has neither and `onAvatarClick` can't be reached.
  const { username, displayName, avatarUrl = '', online } = user;

  return (
    <article className={css.card}>
      <FramedAvatar
        url={avatarUrl}
        name={displayName}
        frameId={user.profileStyle?.frameId}
        online={online}
        size={96}
        title={avatarUrl ? 'Открыть фото профиля' : undefined}
        onClick={avatarUrl ? onAvatarClick : undefined}
      />
      <h2 className={css.name}>
        <bdi>{excerpt(displayName)}</bdi> {user.isDev && <Tag>DEV</Tag>}
      </h2>
      <p className={css.line}>
        <button type="button" title="Скопировать @username" onClick={onCopyUsername}>
          @{username}
          <Icon of={copiedUsername ? Check : Copy} size={14} />
        </button>
        • {online ? <b>В сети</b> : 'Не в сети'}
      </p>
      {user.statusText && (
        <p dir="auto" className={css.status} data-qel-status="true">
          <LongText text={user.statusText} />
        </p>
      )}
      {children}
    </article>
  );
}
