/*
 * Draws a room's members as rows, leaving what differs between layouts to a `MemberLook` and two
 * callbacks. The phase and the members come from the store of `roomActions`, the rights and the
 * expected number of members from `details`. The rows are drawn in every phase, so members that
 * are already there stay visible while loading and under the error line.
 */
import type { ReactNode } from 'react';
import { useStore } from 'zustand';
import type { RoomMember } from '../../../../protocol/records';
import { avatarOfUser, PersonRow } from '../../../people/PersonRow';
import { ErrorLine } from '../../../widgets/kit/ErrorLine';
import { Skeleton } from '../../../widgets/kit/Skeleton';
import { Tag } from '../../../widgets/kit/Tag';
import { useSessionState } from '../../../widgets/session/SessionProvider';
import type { RoomActions } from '../../actions/roomActions';
import css from './MemberList.module.css';
import type { RoomDetails } from './useRoomDetails';

/**
 * Caps the skeleton rows: a room of 200 members shows 8 of them, a room of 3 shows 3.
 */
const MAX_PLACEHOLDERS = 8;

/** How a layout draws a member. */
export interface MemberLook {
  avatarSize: number;
  /**
   * When false, each row gets `online: false`, whatever the member's own state is.
   */
  showsOnline: boolean;
  /** Stands beside the user's own name. */
  selfMark?: string;
  /** Label and tooltip of the button that opens the profile. */
  describeButton?(member: RoomMember): { 'aria-label': string; title: string };
}

interface MemberListProps {
  details: RoomDetails;
  roomActions: RoomActions;
  look: MemberLook;
  /** For the element around the rows. */
  className?: string;
  onOpen: (member: RoomMember) => void;
  /** Called only for members whom the user may remove. */
  renderKickButton: (member: RoomMember) => ReactNode;
}

export function MemberList({ details, roomActions, look, className, onOpen, renderKickButton }: MemberListProps) {
  const userId = useSessionState(({ user }) => user?.id);
  const { phase, members } = useStore(roomActions.store);
  const { room, rights } = details;

  // `renderKickButton` is called only if the user can manage the group and the row is not their
  // own; otherwise `actions` is `false`. A look without `describeButton` spreads `undefined`,
  // which adds no properties.
  const renderMemberRow = (member: RoomMember) => (
    <PersonRow
      key={member.id}
      {...look.describeButton?.(member)}
      className={css.member}
      avatar={{ ...avatarOfUser(member), online: look.showsOnline && member.online, size: look.avatarSize }}
      name={member.displayName}
      isDev={member.isDev}
      beside={
        <>
          {member.id === userId && look.selfMark && <span className={css.self}>{look.selfMark}</span>}
          {member.isBot && <Tag>BOT</Tag>}
        </>
      }
      about={`@${member.username}`}
      onClick={() => onOpen(member)}
      actions={rights.canManageGroup && member.id !== userId && renderKickButton(member)}
    />
  );

  // Placeholders need both the loading phase and an empty list, or they would stand above real
  // rows.
  return (
    <>
      {phase === 'failed' && <ErrorLine onRetry={roomActions.retry}>Не удалось загрузить участников беседы</ErrorLine>}
      {phase === 'loading' && members.length === 0 && (
        <Placeholders count={Math.min(room.memberCount, MAX_PLACEHOLDERS)} avatarSize={look.avatarSize} />
      )}
      <div className={className}>{members.map(renderMemberRow)}</div>
    </>
  );
}

/**
 * The circle takes the avatar size of the look, like the avatars in the rows that replace it.
 */
function Placeholders({ count, avatarSize }: { count: number; avatarSize: number }) {
  return Array.from({ length: count }, (_, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: all alike
    <div key={index} className={css.skeletons}>
      <Skeleton width={avatarSize} height={avatarSize} round />
      <Skeleton width="48%" />
    </div>
  ));
}
