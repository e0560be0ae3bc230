import type { ReactNode } from 'react';
import type { User } from '../../../protocol/records';
import { avatarOfUser, PersonRow } from '../../people/PersonRow';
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

  return (
    <PersonRow
      className={css.row}
      title="Открыть профиль"
      avatar={{ ...avatarOfUser(user), size, online }}
      name={user.displayName}
      isDev={isDev}
      about={`@${user.username}`}
      status={status}
      actions={actions}
      onClick={() => openUserProfile(user)}
    />
  );
}
