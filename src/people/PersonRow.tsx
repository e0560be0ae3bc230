import type { ComponentProps, ReactNode } from 'react';
import type { User } from '../../protocol/records';
import { excerpt } from '../core/tools/excerpt';
import { Avatar } from '../widgets/avatar/Avatar';
import type { AvatarProps } from '../widgets/avatar/FramedAvatar';
import { classes } from '../widgets/kit/classes';
import { Tag } from '../widgets/kit/Tag';
import css from './PersonRow.module.css';

type ListedUser = Pick<User, 'avatarUrl' | 'displayName' | 'profileStyle'>;

/** Without their presence, which not every list shows. */
export function avatarOfUser({ avatarUrl, displayName, profileStyle }: ListedUser): AvatarProps {
  return { url: avatarUrl, name: displayName, frameId: profileStyle.frameId };
}

interface PersonRowProps extends Omit<ComponentProps<'button'>, 'about' | 'children' | 'name' | 'type'> {
  avatar: AvatarProps;
  name: string;
  isDev?: boolean;
  /** Small words beside the name. */
  beside?: ReactNode;
  /** The second line, cut where it is too long. */
  about: ReactNode;
  /** Follows it, and is never cut. */
  status?: ReactNode;
  /** Belongs to what is pressed: a tick, a word. */
  mark?: ReactNode;
  /** Controls of their own beside it. */
  actions?: ReactNode;
}

/** Somebody, or a room, in any list but that of the chats. */
export function PersonRow({
  avatar,
  name,
  isDev,
  beside,
  about,
  status,
  mark,
  actions,
  className,
  ...attributes
}: PersonRowProps) {
  return (
    <div className={classes(css.row, className)}>
      <button type="button" {...attributes} className={css.person}>
        <span className={css.face} aria-hidden="true">
          <Avatar size={44} {...avatar} />
        </span>
        <span className={css.words}>
          <span className={css.name}>
            <b dir="auto">{excerpt(name)}</b>
            {beside}
            {isDev && <Tag>DEV</Tag>}
          </span>
          <span className={css.about}>
            <span className="qel-one-line">{about}</span>
            {status && <span className={css.status}> • {status}</span>}
          </span>
        </span>
        {mark}
      </button>
      {actions && <span className={css.actions}>{actions}</span>}
    </div>
  );
}
