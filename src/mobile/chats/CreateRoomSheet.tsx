import { Hash, Pencil, Volume2 } from 'lucide-react';
import { useState } from 'react';
import { haptic } from '../../core/native/haptic';
import { Icon } from '../../widgets/kit/Icon';
import { ListHead } from '../../widgets/kit/ListHead';
import { PrimaryBtn } from '../../widgets/kit/PrimaryBtn';
import { Sheet } from '../../widgets/kit/Sheet';
import { TextField } from '../../widgets/kit/TextField';
import { Tick } from '../../widgets/kit/Tick';
import { showNotice } from '../../widgets/notices/notices';
import { PersonRow } from '../../widgets/people/PersonRow';
import { useSession, useSessionState } from '../../widgets/session/SessionProvider';
import { useFrame } from '../frame';
import css from './CreateRoomSheet.module.css';

const KINDS = [
  { value: 'text', label: 'Текстовый', icon: Hash },
  { value: 'voice', label: 'Голосовой', icon: Volume2 },
] as const;

/** A new place to write or to talk, with friends in it. A name once typed waits for the next opening. */
export function CreateRoomSheet({ open, onClose }: { open: boolean; onClose: () => void }) {
  const session = useSession();
  const { attempt, openRoom } = useFrame();
  const friends = useSessionState((state) => state.friends);
  const [name, setName] = useState('');
  const [kind, setKind] = useState<'text' | 'voice'>('text');
  const [chosen, setChosen] = useState<readonly string[]>([]);
  const [isBusy, setBusy] = useState(false);

  const close = () => {
    if (isBusy) return;
    setChosen([]);
    onClose();
  };
  const toggle = (userId: string) => {
    haptic();
    setChosen(chosen.includes(userId) ? chosen.filter((id) => id !== userId) : [...chosen, userId]);
  };
  const create = async () => {
    if (isBusy || !name.trim()) return;
    setBusy(true);
    const isCreated = await attempt(async () => {
      const { room, notInvited } = await session.createRoom(name.trim(), kind, [...chosen]);
      const missing = notInvited.map(({ displayName }) => displayName).join(', ');
      showNotice(missing ? `Канал создан. Не удалось пригласить: ${missing}` : 'Канал создан');
      openRoom(room.id);
    }, 'Не удалось создать канал');
    setBusy(false);
    if (!isCreated) return;
    setName('');
    setChosen([]);
    onClose();
  };

  return (
    <Sheet
      open={open}
      onClose={close}
      title="Новый канал"
      foot={
        <PrimaryBtn size="large" busy={isBusy} disabled={!name.trim()} onClick={create}>
          {isBusy ? 'Создание…' : 'Создать'}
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
        value={name}
        onChange={setName}
      />
      <div className={css.kinds}>
        {KINDS.map(({ value, label, icon }) => (
          <button
            key={value}
            type="button"
            className={css.kind}
            aria-pressed={value === kind}
            onClick={() => setKind(value)}
          >
            <Icon of={icon} size={20} />
            {label}
          </button>
        ))}
      </div>
      {friends.length > 0 && (
        <ListHead>Пригласить друзей{chosen.length > 0 ? ` (${chosen.length})` : ' (необязательно)'}</ListHead>
      )}
      {friends.map(({ user }) => (
        <PersonRow
          key={user.id}
          role="checkbox"
          aria-checked={chosen.includes(user.id)}
          avatar={{ url: user.avatarUrl, name: user.displayName, online: user.online }}
          name={user.displayName}
          about={`@${user.username}`}
          mark={<Tick checked={chosen.includes(user.id)} />}
          onClick={() => toggle(user.id)}
        />
      ))}
    </Sheet>
  );
}
