import type { ReactNode } from 'react';
import type { User } from '../../../protocol/records';
import { PersonRow } from '../../people/PersonRow';
import { useFrame } from '../frame';
import css from './UserRow.module.css';

interface UserRowProps {
  user: User;
  /** Of the avatar, in px. */
  size: number;
  online?: boolean;
  isDev?: boolean;
  /** Follows the username. */
  status?: ReactNode;
  actions?: ReactNode;
}

/** A person in the sidebar. A click opens the profile. */
export function UserRow({ user, size, online, isDev, status, actions }: UserRowProps) {
  const { openUserProfile } = useFrame();
  const { avatarUrl, displayName, username, profileStyle } = user;

  return (
    <PersonRow
      className={css.row}
      title="Открыть профиль"
      avatar={{ url: avatarUrl, name: displayName, frameId: profileStyle.frameId, size, online }}
      name={displayName}
      isDev={isDev}
      about={`@${username}`}
      status={status}
      actions={actions}
      onClick={() => openUserProfile(user)}
    />
  );
}
