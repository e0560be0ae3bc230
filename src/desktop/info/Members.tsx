/*
 * Renders a titled section with the people of a room. The heading carries a count, opening a
 * person goes to the profile through the frame, and the kick button hands its member to `onKick`.
 * Nothing is removed here: the drawer passes a function that asks for confirmation first.
 */
import type { RoomMember } from '../../../protocol/records';
import type { RoomActions } from '../../chat/actions/roomActions';
import { MemberList, type MemberLook } from '../../chat/ui/details/MemberList';
import type { RoomDetails } from '../../chat/ui/details/useRoomDetails';
import { excerpt } from '../../core/tools/excerpt';
import { Button } from '../../widgets/kit/Button';
import { useFrame } from '../frame';
import css from './sections.module.css';

/**
 * Defined outside the component, so the list gets the same object on every render.
 */
const LOOK: MemberLook = {
  avatarSize: 36,
  showsOnline: false,
  describeButton: ({ displayName }) => ({
    'aria-label': `Открыть профиль ${excerpt(displayName)}`,
    title: 'Открыть профиль пользователя',
  }),
};

interface MembersProps {
  title: string;
  details: RoomDetails;
  roomActions: RoomActions;
  onKick: (member: RoomMember) => void;
}

export function Members({ title, details, roomActions, onKick }: MembersProps) {
  const { openUserProfile } = useFrame();
  // `??` falls back to the room's own number only while `counts.members` is null or undefined, so
  // a count of 0 is shown as 0.
  return (
    <section className={css.section}>
      <h3>
        {title} ({details.counts.members ?? details.room.memberCount})
      </h3>
      <MemberList
        details={details}
        roomActions={roomActions}
        look={LOOK}
        className={css.people}
        onOpen={openUserProfile}
        renderKickButton={(member) => (
          <Button
            look="plain"
            size="small"
            className={css.kick}
            aria-label={`Исключить ${excerpt(member.displayName)}`}
            title="Исключить из группы"
            onClick={() => onKick(member)}
          >
            Кикнуть
          </Button>
        )}
      />
    </section>
  );
}
