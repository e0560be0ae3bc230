/*
 * Shows another person's card in a dialog over the current screen. The user passed in goes through
 * `useLiveUser`, and the result decides what stands below the card: an explanation for a bot,
 * buttons for writing and befriending for other people, and nothing for the signed-in person. The
 * friend button takes its look from the friend status and runs its action through the shared
 * friend hook.
 */
import { Check, Clock, type LucideIcon, MessageCircle, UserPlus, X } from 'lucide-react';
import { haptic } from '../../core/native/haptic';
import type { KnownUser } from '../../people/completeUser';
import { type FriendStatus, useFriendStatus } from '../../people/friendStatus';
import { useFriendActions } from '../../people/useFriendActions';
import { useLiveUser } from '../../people/useLiveUser';
import { GlassButton } from '../../profile/card/GlassButton';
import { Button } from '../../widgets/kit/Button';
import { PrimaryBtn } from '../../widgets/kit/PrimaryBtn';
import { Overlay } from '../../widgets/panels/Overlay';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { useFrame } from '../frame';
import { cardFriendWording } from '../friends/friendWording';
import { ProfileCard } from './ProfileCard';
import css from './UserProfileModal.module.css';

/** Anybody's card, above whatever led to it. */
export function UserProfileModal({ user: given, onClose }: { user: KnownUser; onClose: () => void }) {
  // Selects only the id, which is all that is needed to leave out the buttons on one's own card.
  const ownId = useSessionState((state) => state.user?.id);
  const user = useLiveUser(given);

  return (
    <Overlay layer="sheet" onClose={onClose}>
      <div role="dialog" aria-modal="true" aria-label="Профиль" tabIndex={-1} className={css.modal}>
        <ProfileCard
          user={user}
          tall
          scrolls
          topRightSlot={<GlassButton icon={X} aria-label="Закрыть профиль" title="Закрыть" onClick={onClose} />}
        >
          {user.isBot && (
            <p className={css.bot}>
              Это AI-участник группы. Он работает только внутри своей беседы, слушает голосовые и настраивается в
              настройках группы.
            </p>
          )}
          {!user.isBot && user.id !== ownId && <Actions user={user} onClose={onClose} />}
        </ProfileCard>
      </div>
    </Overlay>
  );
}

function Actions({ user, onClose }: { user: KnownUser; onClose: () => void }) {
  const { openDirectChat } = useFrame();

  const write = () => {
    // Closing has to come before the chat is asked for. `openDirectChat` may note where the person
    // is at that moment, and a card that closed afterwards would look like going elsewhere.
    onClose();
    openDirectChat(user.id);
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

/**
 * `satisfies` makes the compiler demand an entry for every friend status, so a new status cannot
 * end up without a button. The two disabled entries only state how things stand; the other two can
 * be pressed.
 */
const FRIEND_BUTTONS = {
  friends: { label: 'У вас в друзьях', icon: Check, disabled: true },
  outgoing: { label: 'Запрос отправлен', icon: Clock, disabled: true },
  incoming: { label: 'Принять заявку', icon: UserPlus, disabled: false },
  none: { label: 'Добавить в друзья', icon: UserPlus, disabled: false },
} satisfies Record<FriendStatus, { label: string; icon: LucideIcon; disabled: boolean }>;

function FriendButton({ userId }: { userId: string }) {
  const { busy, isRequesting, addFriend } = useFriendActions(cardFriendWording);
  const { label, icon, disabled } = FRIEND_BUTTONS[useFriendStatus(userId)];

  // Serves both enabled states: accepting an incoming request and sending a new one go through the
  // same `addFriend` call with the user's id.
  const press = () => {
    haptic();
    void addFriend(userId);
  };
  // Shows as busy while the hook is busy or while a request to this very user is under way.
  return (
    <Button icon={icon} disabled={disabled} busy={busy || isRequesting({ targetUserId: userId })} onClick={press}>
      {label}
    </Button>
  );
}
