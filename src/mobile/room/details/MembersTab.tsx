/*
 * Shows the members of a room with a way to invite friends and to remove somebody. Two pieces of
 * state decide which sheet lies on top: `isInviting` for the invitation and `kicked` for the
 * question about one member. Confirming the question starts a request under that member's id, so
 * closing the sheet and asking about somebody else is possible while it runs. The request clears
 * `kicked` itself when it succeeds.
 */
import { UserMinus, UserPlus } from 'lucide-react';
import { useState } from 'react';
import type { RoomMember } from '../../../../protocol/records';
import { describeKick, type RoomActions } from '../../../chat/actions/roomActions';
import { MemberList, type MemberLook } from '../../../chat/ui/details/MemberList';
import type { RoomDetails } from '../../../chat/ui/details/useRoomDetails';
import { haptic } from '../../../core/native/haptic';
import { Icon } from '../../../widgets/kit/Icon';
import { IconButton } from '../../../widgets/kit/IconButton';
import { ListHead } from '../../../widgets/kit/ListHead';
import { showNotice } from '../../../widgets/notices/notices';
import { useAction } from '../../../widgets/notices/useAction';
import { Sheet } from '../../../widgets/panels/Sheet';
import { useFrame } from '../../frame';
import { Question } from '../../Question';
import { InviteToRoomSheet } from './InviteToRoomSheet';
import css from './MembersTab.module.css';

/**
 * Kept outside the component so that `MemberList` gets the same object on each render.
 */
const LOOK: MemberLook = { avatarSize: 44, showsOnline: true, selfMark: '(Вы)' };

interface MembersTabProps {
  details: RoomDetails;
  roomActions: RoomActions;
}

/**
 * The head prefers `details.counts.members` and falls back to the room's `memberCount` only on
 * null or undefined, so a count of 0 is shown as 0.
 */
export function MembersTab({ details, roomActions }: MembersTabProps) {
  const { openUserProfile } = useFrame();
  const [isInviting, setInviting] = useState(false);
  // The member whom the open question is about, or null when there is no question.
  const [kicked, setKicked] = useState<RoomMember | null>(null);
  const { isBusyWith, attempt } = useAction();

  // Remove Boris, close the sheet and open the question about Vera: when Boris's answer comes,
  // `latest` is Vera, her id differs, and her question stays. The updater form matters here, since
  // `kicked` in this closure would still be Boris. A request that throws never gets as far as
  // `setKicked`, so its question remains for another try.
  const kick = ({ id }: RoomMember) => {
    haptic(20);
    // The result isn't needed, because the question is closed inside the action.
    void attempt(
      async () => {
        // Text and tone both depend on what the removal returned, so the notice can't be worded
        // before the answer is in.
        const { text, tone } = describeKick(await roomActions.kickRoomMember(id), 'Участник исключён');
        showNotice(text, tone);
        // By now the question may be about somebody else.
        setKicked((latest) => (latest?.id === id ? null : latest));
      },
      'Ошибка исключения',
      id,
    );
  };

  return (
    <>
      <button type="button" className={css.invite} onClick={() => setInviting(true)}>
        <span>
          <Icon of={UserPlus} size={20} />
        </span>
        Пригласить друга в беседу
      </button>
      <div className={css.members}>
        <ListHead>Участники ({details.counts.members ?? details.room.memberCount})</ListHead>
      </div>
      <MemberList
        details={details}
        roomActions={roomActions}
        look={LOOK}
        className={css.members}
        onOpen={openUserProfile}
        renderKickButton={(member) => (
          <IconButton
            icon={UserMinus}
            label={`Исключить ${member.displayName}`}
            title="Исключить"
            onClick={() => setKicked(member)}
          />
        )}
      />
      {isInviting && <InviteToRoomSheet roomActions={roomActions} onClose={() => setInviting(false)} />}
      {kicked && (
        <Sheet open onClose={() => setKicked(null)} title="Исключить участника">
          <Question
            confirmLabel="Исключить"
            busy={isBusyWith(kicked.id)}
            onCancel={() => setKicked(null)}
            onConfirm={() => kick(kicked)}
          >
            Вы уверены, что хотите исключить <b>{kicked.displayName}</b> (@{kicked.username}) из беседы?
          </Question>
        </Sheet>
      )}
    </>
  );
}
