/*
 * Shows a sheet in which a person names a new channel, picks its kind and ticks friends to invite.
 * The values and the request belong to useCreateRoomForm; this component passes it options and
 * callbacks and draws what it returns. After creation the sheet opens the new room and closes, and
 * a notice tells whether the invitations went through. While the form is busy the sheet can't be
 * dismissed.
 */
import { Hash, Pencil, Volume2 } from 'lucide-react';
import { haptic } from '../../core/native/haptic';
import { PersonRow } from '../../people/PersonRow';
import { type InvitationResult, useCreateRoomForm } from '../../rooms/useCreateRoomForm';
import { TextField } from '../../widgets/fields/TextField';
import { Tick } from '../../widgets/fields/Tick';
import { Icon } from '../../widgets/kit/Icon';
import { ListHead } from '../../widgets/kit/ListHead';
import { PrimaryBtn } from '../../widgets/kit/PrimaryBtn';
import { showNotice } from '../../widgets/notices/notices';
import { Sheet } from '../../widgets/panels/Sheet';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { useFrame } from '../frame';
import css from './CreateRoomSheet.module.css';

/**
 * The const assertion keeps 'text' and 'voice' as literal types, so a value can be given to
 * setType without a cast.
 */
const KINDS = [
  { value: 'text', label: 'Текстовый', icon: Hash },
  { value: 'voice', label: 'Голосовой', icon: Volume2 },
] as const;

/**
 * A failed invitation does not undo the channel, so both messages begin by saying that it was
 * created. With Анна and Вера not invited, names is "Анна, Вера" and the notice is an error; with
 * an empty list names is '' and the notice reports success.
 */
function showCreatedNotice({ notInvited }: InvitationResult): void {
  const names = notInvited.map(({ displayName }) => displayName).join(', ');
  if (names) showNotice(`Канал создан. Не удалось пригласить: ${names}`, 'error');
  else showNotice('Канал создан', 'success');
}

/** Creates a group or a voice channel. A typed name is kept for the next opening. */
export function CreateRoomSheet({ open, onClose }: { open: boolean; onClose: () => void }) {
  const { openRoomById } = useFrame();
  const friends = useSessionState((state) => state.friends);
  const form = useCreateRoomForm({
    trimsName: true,
    opensBeforeInvitations: false,
    failure: 'Не удалось создать канал',
    onInvited: showCreatedNotice,
    // Calls onClose directly and not close below, which returns early as long as the form is busy.
    onCreated: ({ id }) => {
      openRoomById(id);
      onClose();
    },
  });
  const { busy, friendIds } = form;

  // Dismissal by the person. It is ignored during a request, so the sheet stays to show the
  // outcome. Picked friends are dropped, while the name is left in the form.
  const close = () => {
    if (busy) return;
    form.clearFriends();
    onClose();
  };
  // Shared by the friend rows; the vibration answers the tap before the form changes.
  const toggle = (userId: string) => {
    haptic();
    form.toggleFriend(userId);
  };

  // The button needs a name and nothing else, as inviting is optional. The heading shows this too:
  // two ticked friends give " (2)", none gives the word for optional, and a person without friends
  // sees no heading at all. A row's aria-checked and its tick are both derived from friendIds, so
  // they can't disagree.
  return (
    <Sheet
      open={open}
      onClose={close}
      title="Новый канал"
      foot={
        <PrimaryBtn size="large" busy={busy} disabled={!form.hasName} onClick={form.createGroupRoom}>
          {busy ? 'Создание…' : 'Создать'}
        </PrimaryBtn>
      }
    >
      <TextField
        autoFocus
        autoCapitalize="sentences"
        enterKeyHint="done"
        placeholder="Название канала"
        aria-label="Название канала"
        prefix={<Icon of={Pencil} size={20} />}
        value={form.name}
        onChange={form.setName}
      />
      <div className={css.kinds}>
        {KINDS.map(({ value, label, icon }) => (
          <button
            key={value}
            type="button"
            className={css.kind}
            aria-pressed={value === form.type}
            onClick={() => form.setType(value)}
          >
            <Icon of={icon} size={20} />
            {label}
          </button>
        ))}
      </div>
      {friends.length > 0 && (
        <ListHead>Пригласить друзей{friendIds.length > 0 ? ` (${friendIds.length})` : ' (необязательно)'}</ListHead>
      )}
      {friends.map(({ user }) => (
        <PersonRow
          key={user.id}
          role="checkbox"
          aria-checked={friendIds.includes(user.id)}
          avatar={{ url: user.avatarUrl, name: user.displayName, online: user.online }}
          name={user.displayName}
          about={`@${user.username}`}
          mark={<Tick checked={friendIds.includes(user.id)} />}
          onClick={() => toggle(user.id)}
        />
      ))}
    </Sheet>
  );
}
