import { Check, Clock, type LucideIcon, MessageCircle, UserPlus, X } from 'lucide-react';
import { useMemo, useRef } from 'react';
import type { Friendship } from '../../../protocol/records';
import { haptic } from '../../core/native/haptic';
import { completeUser } from '../../people/completeUser';
import { ProfileCard } from '../../profile/ProfileCard';
import { Button } from '../../widgets/kit/Button';
import { IconButton } from '../../widgets/kit/IconButton';
import { Overlay } from '../../widgets/kit/Overlay';
import { PrimaryBtn } from '../../widgets/kit/PrimaryBtn';
import { useHeldFocus } from '../../widgets/kit/useHeldFocus';
import { showNotice } from '../../widgets/notices/notices';
import { useBackHandler } from '../../widgets/overlays/useBackHandler';
import { useEscapeHandler } from '../../widgets/overlays/useEscapeHandler';
import { useSession, useSessionState } from '../../widgets/session/SessionProvider';
import { useFrame } from '../frame';
import type { KnownUser } from '../navigation';
import css from './UserProfileModal.module.css';

/** Anybody's card, above whatever led to it. */
export function UserProfileModal({ user: given, onClose }: { user: KnownUser; onClose: () => void }) {
  const panel = useRef<HTMLDivElement>(null);
  const friends = useSessionState((state) => state.friends);
  const incoming = useSessionState((state) => state.incoming);
  const outgoing = useSessionState((state) => state.outgoing);
  const rooms = useSessionState((state) => state.rooms);
  const ownId = useSessionState((state) => state.user?.id);
  const user = useMemo(
    () => completeUser(given, { friends, incoming, outgoing, rooms }),
    [given, friends, incoming, outgoing, rooms],
  );
  useBackHandler(true, onClose);
  useEscapeHandler(true, onClose);
  useHeldFocus(panel);

  return (
    <Overlay layer="sheet" onDismiss={onClose}>
      <div ref={panel} role="dialog" aria-modal="true" aria-label="Профиль" tabIndex={-1} className={css.modal}>
        <ProfileCard user={user}>
          {user.isBot && (
            <p className={css.bot}>
              Это AI-участник группы. Он работает только внутри своей беседы, слушает голосовые и настраивается в
              настройках группы.
            </p>
          )}
          {!user.isBot && user.id !== ownId && <Actions user={user} onClose={onClose} />}
        </ProfileCard>
        <IconButton
          look="raised"
          icon={X}
          label="Закрыть профиль"
          title="Закрыть"
          className={css.close}
          onClick={onClose}
        />
      </div>
    </Overlay>
  );
}

function Actions({ user, onClose }: { user: KnownUser; onClose: () => void }) {
  const { openChat } = useFrame();

  const write = () => {
    onClose();
    openChat(user.id);
  };

  return (
    <div className={css.actions}>
      <PrimaryBtn icon={MessageCircle} onClick={write}>
        Написать сообщение
      </PrimaryBtn>
      <FriendButton userId={user.id} />
    </div>
  );
}

function FriendButton({ userId }: { userId: string }) {
  const session = useSession();
  const { attempt } = useFrame();
  const isUser = ({ user }: Friendship) => user.id === userId;
  const isFriend = useSessionState(({ friends }) => friends.some(isUser));
  const isAsked = useSessionState(({ outgoing }) => outgoing.some(isUser));
  const request = useSessionState(({ incoming }) => incoming.find(isUser));

  const press = () => {
    haptic();
    void attempt(async () => {
      if (!request) return showNotice(await session.friendRequest({ targetUserId: userId }));
      await session.friendRespond(request.friendshipId, 'accept');
      showNotice('Заявка в друзья принята');
    }, 'Ошибка запроса');
  };
  const describe = (): [label: string, icon: LucideIcon] => {
    if (isFriend) return ['У вас в друзьях', Check];
    if (isAsked) return ['Запрос отправлен', Clock];
    return [request ? 'Принять заявку' : 'Добавить в друзья', UserPlus];
  };
  const [label, icon] = describe();

  return (
    <Button icon={icon} disabled={isFriend || isAsked} onClick={press}>
      {label}
    </Button>
  );
}
