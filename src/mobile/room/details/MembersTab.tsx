import { UserMinus, UserPlus } from 'lucide-react';
import { useState } from 'react';
import { useStore } from 'zustand';
import type { Room, RoomMember } from '../../../../protocol/records';
import type { RoomActions, RoomRights } from '../../../chat/actions/roomActions';
import { haptic } from '../../../core/native/haptic';
import { Bone } from '../../../widgets/kit/Bone';
import { ErrorLine } from '../../../widgets/kit/ErrorLine';
import { Icon } from '../../../widgets/kit/Icon';
import { IconButton } from '../../../widgets/kit/IconButton';
import { ListHead } from '../../../widgets/kit/ListHead';
import { Sheet } from '../../../widgets/kit/Sheet';
import { Tag } from '../../../widgets/kit/Tag';
import { PersonRow } from '../../../widgets/people/PersonRow';
import { useSessionState } from '../../../widgets/session/SessionProvider';
import { useFrame } from '../../frame';
import { Question } from '../../Question';
import { InviteToRoomSheet } from './InviteToRoomSheet';
import css from './MembersTab.module.css';

interface MembersTabProps {
  room: Room;
  rights: RoomRights;
  roomActions: RoomActions;
}

export function MembersTab({ room, rights, roomActions }: MembersTabProps) {
  const { openUser } = useFrame();
  const userId = useSessionState(({ user }) => user?.id);
  const { phase, members } = useStore(roomActions.store);
  const [isInviting, setInviting] = useState(false);
  const [kicked, setKicked] = useState<RoomMember | null>(null);

  return (
    <>
      <button type="button" className={css.invite} onClick={() => setInviting(true)}>
        <span>
          <Icon of={UserPlus} size={20} />
        </span>
        Пригласить друга в беседу
      </button>
      <div className={css.members}>
        <ListHead>Участники ({phase === 'ready' ? members.length : room.memberCount})</ListHead>
      </div>
      {phase === 'failed' && <ErrorLine onRetry={roomActions.retry}>Не удалось загрузить участников беседы</ErrorLine>}
      {phase === 'loading' && members.length === 0 && <Bones count={Math.min(room.memberCount, 8)} />}
      <div className={css.members}>
        {members.map((member) => {
          const isSelf = member.id === userId;
          return (
            <PersonRow
              key={member.id}
              className={css.member}
              avatar={{
                url: member.avatarUrl,
                name: member.displayName,
                frameId: member.profileStyle.frameId,
                online: member.online,
              }}
              name={member.displayName}
              isDev={member.isDev}
              beside={
                <>
                  {isSelf && <span className={css.self}>(Вы)</span>}
                  {member.isBot && <Tag>BOT</Tag>}
                </>
              }
              about={`@${member.username}`}
              onClick={() => openUser(member)}
              actions={
                rights.canManage &&
                !isSelf && (
                  <IconButton
                    icon={UserMinus}
                    label={`Исключить ${member.displayName}`}
                    title="Исключить"
                    onClick={() => setKicked(member)}
                  />
                )
              }
            />
          );
        })}
      </div>
      {isInviting && <InviteToRoomSheet roomActions={roomActions} onClose={() => setInviting(false)} />}
      {kicked && <KickSheet member={kicked} roomActions={roomActions} onClose={() => setKicked(null)} />}
    </>
  );
}

function Bones({ count }: { count: number }) {
  return Array.from({ length: count }, (_, place) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: all alike
    <div key={place} className={css.bones}>
      <Bone width={44} height={44} round />
      <Bone width="48%" />
    </div>
  ));
}

interface KickSheetProps {
  member: RoomMember;
  roomActions: RoomActions;
  onClose: () => void;
}

function KickSheet({ member, roomActions, onClose }: KickSheetProps) {
  const [isBusy, setBusy] = useState(false);
  const kick = async () => {
    haptic(20);
    setBusy(true);
    const isGone = await roomActions.kick(member);
    setBusy(false);
    if (isGone) onClose();
  };
  return (
    <Sheet open onClose={() => isBusy || onClose()} title="Исключить участника">
      <Question confirmLabel="Исключить" busy={isBusy} onCancel={onClose} onConfirm={kick}>
        Вы уверены, что хотите исключить <b>{member.displayName}</b> (@{member.username}) из беседы?
      </Question>
    </Sheet>
  );
}
